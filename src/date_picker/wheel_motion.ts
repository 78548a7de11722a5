import { round } from '../calendar_core/core/numbers';

/** Speed in pixels per second above which a released wheel keeps turning. */
const FLING_SPEED = 200;
/** A released wheel turns as far as its speed would take it in this time, and stops on a row. */
const FLING_SECONDS = 0.5;
/** How quickly a wheel settles (1/s): flung, or turned to a row. */
const FLING_STIFFNESS = 6;
const STEP_STIFFNESS = 22;
/** A wheel that is turned far starts this many rows before its target. */
const MAX_ANIMATED_ROWS = 14;
const REST_THRESHOLD_ROWS = 0.004;

/**
 * Simulates the movement of a wheel, without rendering it. `position` is the row at the center,
 * with its fraction.
 */
export class WheelMotion {
  position: number;
  /** The row on which the wheel rests or will stop. */
  target: number;
  private run?: { start: number; offset: number; pull: number; stiffness: number };
  private grabbedAt?: { position: number; distance: number };

  constructor(
    row: number,
    public count: number,
    public rowHeight: number,
  ) {
    this.position = row;
    this.target = row;
  }

  get moving() {
    return this.run !== undefined;
  }

  get held() {
    return this.grabbedAt !== undefined;
  }

  /** The row at the center. */
  get row() {
    return this.clamp(Math.round(this.position));
  }

  /** Holds the wheel. If it is turning, it stops where it is. */
  grab(now: number) {
    this.advance(now);
    this.run = undefined;
    this.grabbedAt = { position: this.position, distance: 0 };
  }

  /** Drags the held wheel, downwards if positive. Beyond its ends there is resistance. */
  drag(pixels: number) {
    if (!this.grabbedAt) return;
    this.grabbedAt.distance += pixels;
    const wanted = this.grabbedAt.position - this.grabbedAt.distance / this.rowHeight;
    const inside = Math.min(Math.max(wanted, 0), this.count - 1);
    this.position = inside + (wanted - inside) * 0.3;
  }

  /**
   * Releases the wheel at a speed in pixels per second, downwards if positive. It settles on a row.
   */
  release(speed: number, now: number) {
    this.grabbedAt = undefined;
    const flung = Math.abs(speed) > FLING_SPEED;
    const rows = flung ? round((-speed / this.rowHeight) * FLING_SECONDS) : 0;
    this.target = this.clamp(this.row + rows);
    this.settle(now, flung ? FLING_STIFFNESS : STEP_STIFFNESS, flung ? -speed / this.rowHeight : 0);
  }

  /** Animates the wheel to a row. */
  turnTo(row: number, now: number) {
    this.advance(now);
    this.target = this.clamp(row);
    const remaining = this.target - this.position;
    if (Math.abs(remaining) > MAX_ANIMATED_ROWS) {
      this.position = this.target - Math.sign(remaining) * MAX_ANIMATED_ROWS;
    }
    this.settle(now, STEP_STIFFNESS, 0);
  }

  /** Moves to a row without an animation. */
  jumpTo(row: number) {
    this.run = undefined;
    this.target = this.clamp(row);
    this.position = this.target;
  }

  /** Updates the position for a time in milliseconds. */
  advance(now: number) {
    if (!this.run) return;
    const { start, offset, pull, stiffness } = this.run;
    const seconds = Math.max(0, now - start) / 1000;
    const remaining = (offset + pull * seconds) * Math.exp(-stiffness * seconds);
    this.position = this.target + remaining;
    if (seconds > 0.1 && Math.abs(remaining) < REST_THRESHOLD_ROWS) this.jumpTo(this.target);
  }

  /**
   * Starts a critically damped spring, which continues at the speed of the released wheel and never
   * overshoots the row.
   */
  private settle(now: number, stiffness: number, speed: number) {
    const offset = this.position - this.target;
    this.run = { start: now, offset, pull: speed + stiffness * offset, stiffness };
  }

  private clamp(row: number) {
    return Math.min(Math.max(row, 0), this.count - 1);
  }
}
