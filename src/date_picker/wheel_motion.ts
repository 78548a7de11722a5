import { round } from '../calendar_core/core/numbers';

/** Above this speed in pixels a second a released wheel runs on. */
const FLING_SPEED = 200;
/** A released wheel runs as far as half a second at its speed would take it, and always comes to rest on a row. */
const FLING_SECONDS = 0.5;
/** How quickly a wheel settles (1/s): flung, or sent to a row. */
const FLING_STIFFNESS = 6;
const STEP_STIFFNESS = 22;
/** A wheel that is sent far away begins this many rows before its end. */
const MAX_ANIMATED_ROWS = 14;
const REST_THRESHOLD_ROWS = 0.004;

/** The movement of one wheel, in rows. It draws nothing: `position` is the row, with its fraction, at the centre. */
export class WheelMotion {
  position: number;
  /** The row on which the wheel rests or will come to rest. */
  target: number;
  private run?: { start: number; offset: number; pull: number; stiffness: number };
  private grabbedAt?: { position: number; distance: number };

  constructor(
    row: number,
    public count: number,
    public rowHeight: number,
  ) {
    this.position = this.target = row;
  }

  get moving() {
    return this.run !== undefined;
  }

  get held() {
    return this.grabbedAt !== undefined;
  }

  /** The row at the centre. */
  get row() {
    return this.clamp(Math.round(this.position));
  }

  /** Takes the wheel in hand; a running one stops where it is. */
  grab(now: number) {
    this.advance(now);
    this.run = undefined;
    this.grabbedAt = { position: this.position, distance: 0 };
  }

  /** Moves the held wheel along, downwards positive; beyond its ends it follows reluctantly. */
  drag(pixels: number) {
    if (!this.grabbedAt) return;
    this.grabbedAt.distance += pixels;
    const wanted = this.grabbedAt.position - this.grabbedAt.distance / this.rowHeight;
    const inside = Math.min(Math.max(wanted, 0), this.count - 1);
    this.position = inside + (wanted - inside) * 0.3;
  }

  /** Lets go at a speed in pixels a second, downwards positive; the wheel settles on a row. */
  release(speed: number, now: number) {
    this.grabbedAt = undefined;
    const flung = Math.abs(speed) > FLING_SPEED;
    const rows = flung ? round((-speed / this.rowHeight) * FLING_SECONDS) : 0;
    this.target = this.clamp(this.row + rows);
    this.settle(now, flung ? FLING_STIFFNESS : STEP_STIFFNESS, flung ? -speed / this.rowHeight : 0);
  }

  /** Turns to a row. */
  turnTo(row: number, now: number) {
    this.advance(now);
    this.target = this.clamp(row);
    const missing = this.target - this.position;
    if (Math.abs(missing) > MAX_ANIMATED_ROWS) this.position = this.target - Math.sign(missing) * MAX_ANIMATED_ROWS;
    this.settle(now, STEP_STIFFNESS, 0);
  }

  /** Stands on a row at once. */
  jumpTo(row: number) {
    this.run = undefined;
    this.position = this.target = this.clamp(row);
  }

  /** Brings the position to a time in milliseconds. */
  advance(now: number) {
    if (!this.run) return;
    const { start, offset, pull, stiffness } = this.run;
    const seconds = Math.max(0, now - start) / 1000;
    const missing = (offset + pull * seconds) * Math.exp(-stiffness * seconds);
    this.position = this.target + missing;
    if (seconds > 0.1 && Math.abs(missing) < REST_THRESHOLD_ROWS) this.jumpTo(this.target);
  }

  /** A critically damped spring: it keeps the speed at which the wheel was let go and never swings past the row. */
  private settle(now: number, stiffness: number, speed: number) {
    const offset = this.position - this.target;
    this.run = { start: now, offset, pull: speed + stiffness * offset, stiffness };
  }

  private clamp(row: number) {
    return Math.min(Math.max(row, 0), this.count - 1);
  }
}
