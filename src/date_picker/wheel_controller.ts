import { Lifetime } from '../app/lifetime';
import { preventScrollWhileDragging } from '../app/ui/drag';
import { prefersReducedMotion } from '../app/ui/reduced_motion';
import { mod } from '../calendar_core/core/numbers';
import { WheelMotion } from './wheel_motion';

interface WheelOptions {
  label: string;
  count: number;
  text: (row: number) => string;
  spoken?: (row: number) => string;
  rowOfNumber?: (number: number) => number;
  rowHeight: number;
  height: number;
  magnification: number;
}

/** A step by key, button or mouse wheel is reported if no other follows for this long. */
const REPORT_DEBOUNCE_MS = 160;
const TAP_DISTANCE_PX = 6;
/** A mouse wheel sends one large step per notch, a trackpad many small ones. */
const WHEEL_NOTCH_PX = 80;
const TRACKPAD_STEP_PX = 30;

/** Renders the rows of a wheel and moves them. Bypasses React while the wheel turns. */
export class WheelController {
  options!: WheelOptions;
  onChange: (row: number) => void = () => {};
  private readonly motion = new WheelMotion(0, 1, 1);
  private element?: HTMLElement;
  private rows: HTMLElement[] = [];
  private frame = 0;
  private reportTimer?: ReturnType<typeof setTimeout>;
  private trail: { y: number; at: number }[] = [];
  private pressed?: { pointer: number; y: number; wasMoving: boolean };
  private trackpadDistance = 0;

  constructor(private readonly id: string) {}

  get target() {
    return this.motion.target;
  }

  attach(element: HTMLElement) {
    const life = new Lifetime();
    life.listen(element, 'wheel', this.onWheel, { passive: false });
    life.onEnd(preventScrollWhileDragging(element, () => this.pressed !== undefined));
    for (const type of ['pointerdown', 'click']) {
      life.listen(window, type, (event) => this.isOutside(event) && this.flush(), {
        capture: true,
      });
    }
    life.onEnd(() => {
      cancelAnimationFrame(this.frame);
      this.frame = 0;
      this.flush();
    });
    return () => life.end();
  }

  /** Syncs the wheel with the row that its component shows. */
  syncWithRow(element: HTMLElement, row: number) {
    const isNewElement = this.element !== element;
    const { count, rowHeight, height } = this.options;
    Object.assign(this.motion, { count, rowHeight });
    if (isNewElement) {
      this.element = element;
      this.rows = makeRows(element, Math.ceil(height / rowHeight) + 4);
      this.motion.jumpTo(row);
    } else if (!this.motion.held && !this.reportTimer && this.motion.target !== row) {
      this.turnTo(row);
    }
    for (const item of this.rows) {
      if (item.dataset.row) this.write(item, Number(item.dataset.row));
    }
    this.draw();
  }

  /** Turns towards a row, and reports it if no other step follows. */
  turnAndReport = (row: number, pause = REPORT_DEBOUNCE_MS) => {
    this.turnTo(row);
    clearTimeout(this.reportTimer);
    this.reportTimer = setTimeout(this.flush, pause);
  };

  /** Reports a pending step immediately. */
  flush = () => {
    if (!this.reportTimer) return;
    clearTimeout(this.reportTimer);
    this.reportTimer = undefined;
    this.onChange(this.motion.target);
  };

  onPointerDown(event: PointerEvent) {
    if (event.button !== 0 || this.pressed) return;
    clearTimeout(this.reportTimer);
    this.reportTimer = undefined;
    this.element?.setPointerCapture(event.pointerId);
    this.pressed = { pointer: event.pointerId, y: event.clientY, wasMoving: this.motion.moving };
    this.trail = [{ y: event.clientY, at: event.timeStamp }];
    this.motion.grab(performance.now());
  }

  onPointerMove(event: PointerEvent) {
    if (this.pressed?.pointer !== event.pointerId) return;
    this.motion.drag(event.clientY - this.trail.at(-1)!.y);
    this.trail = [
      ...this.trail.filter(({ at }) => event.timeStamp - at < 100),
      { y: event.clientY, at: event.timeStamp },
    ];
    this.redraw();
  }

  onPointerUp(event: PointerEvent) {
    if (this.pressed?.pointer !== event.pointerId) return;
    const { y, wasMoving } = this.pressed;
    this.pressed = undefined;
    const tapped = Math.abs(event.clientY - y) < TAP_DISTANCE_PX && event.type === 'pointerup';
    this.motion.release(tapped ? 0 : this.speedAt(event), performance.now());
    if (tapped && !wasMoving) this.turnTo(this.motion.row + this.rowsFromCenter(event.clientY));
    this.redraw();
    this.onChange(this.motion.target);
  }

  /**
   * Returns the speed in pixels per second at the end of a drag; 0 if the finger rested before it
   * was lifted.
   */
  private speedAt({ clientY, timeStamp }: PointerEvent) {
    const [from] = this.trail;
    const seconds = (timeStamp - from.at) / 1000;
    return seconds > 0 && seconds < 0.15 ? (clientY - from.y) / seconds : 0;
  }

  private onWheel = (event: WheelEvent) => {
    event.preventDefault();
    const distance =
      event.deltaY * (event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? 1 : WHEEL_NOTCH_PX);
    this.trackpadDistance =
      Math.abs(distance) >= WHEEL_NOTCH_PX
        ? Math.sign(distance) * TRACKPAD_STEP_PX
        : this.trackpadDistance + distance;
    const steps = Math.trunc(this.trackpadDistance / TRACKPAD_STEP_PX);
    this.trackpadDistance -= steps * TRACKPAD_STEP_PX;
    if (steps) this.turnAndReport(this.motion.target + steps);
  };

  private isOutside(event: Event) {
    return !this.element?.parentElement?.contains(event.target as Node);
  }

  private turnTo(row: number) {
    if (prefersReducedMotion()) this.motion.jumpTo(row);
    else this.motion.turnTo(row, performance.now());
    this.redraw();
  }

  private redraw() {
    this.frame ||= requestAnimationFrame((now) => {
      this.frame = 0;
      this.motion.advance(now);
      this.draw();
      if (this.motion.moving) this.redraw();
    });
  }

  /**
   * Radius of the drum under the rows. Smaller in a low wheel, so that rows beside the selected one
   * are fully visible.
   */
  private get radius() {
    return Math.min(this.options.rowHeight * 2.3, this.options.height * 0.72);
  }

  private rowsFromCenter(y: number) {
    const { top, height } = this.element!.getBoundingClientRect();
    const sine = (y - top - height / 2) / this.radius;
    return Math.round(
      (Math.asin(Math.min(Math.max(sine, -1), 1)) * this.radius) / this.options.rowHeight,
    );
  }

  private draw() {
    const { rowHeight, magnification, count } = this.options;
    const { position, row: chosen } = this.motion;
    const first = Math.round(position) - Math.floor(this.rows.length / 2);
    for (let index = first; index < first + this.rows.length; index++) {
      const item = this.rows[mod(index, this.rows.length)];
      const distance = index - position;
      const angle = (distance * rowHeight) / this.radius;
      const outside = index < 0 || index >= count;
      item.hidden = outside;
      if ((item.ariaSelected === 'true') !== (index === chosen)) {
        item.ariaSelected = String(index === chosen);
      }
      if (outside) continue;
      if (item.dataset.row !== String(index)) this.write(item, index);
      if (Math.abs(angle) > 1.5) {
        // Behind the drum. If it were hidden, some screen readers would take it for the selected
        // row that was removed.
        item.style.opacity = '0';
        continue;
      }
      const size = (1 + (magnification - 1) * Math.max(0, 1 - Math.abs(distance))) / magnification;
      const y = this.radius * Math.sin(angle);
      item.style.transform = `translateY(${y.toFixed(2)}px) scale(${size.toFixed(3)}, ${(size * Math.cos(angle)).toFixed(3)})`;
      item.style.opacity = (Math.cos(angle) ** 1.6).toFixed(3);
    }
    const active = `${this.id}-${chosen}`;
    if (this.element?.getAttribute('aria-activedescendant') !== active) {
      this.element?.setAttribute('aria-activedescendant', active);
    }
  }

  /** Updates a row, and writes only changed values to the DOM. */
  private write(item: HTMLElement, index: number) {
    const { text, spoken, count } = this.options;
    if (index >= count) return;
    const rowIndex = String(index);
    const name = spoken?.(index) ?? null;
    const content = text(index);
    if (item.dataset.row !== rowIndex) {
      item.dataset.row = rowIndex;
      item.id = `${this.id}-${index}`;
      item.ariaPosInSet = String(index + 1);
    }
    if (item.textContent !== content) item.textContent = content;
    if (item.ariaLabel !== name) item.ariaLabel = name;
    if (item.ariaSetSize !== String(count)) item.ariaSetSize = String(count);
  }
}

function makeRows(element: HTMLElement, count: number) {
  const rows = Array.from({ length: count }, () => {
    const row = document.createElement('div');
    row.role = 'option';
    return row;
  });
  element.replaceChildren(...rows);
  return rows;
}
