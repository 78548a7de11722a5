import { Lifetime } from '../../app/lifetime';
import { capturePointer } from '../../app/ui/drag';

const MAX_SCALE = 3;
export const DOUBLE_TAP = { scale: 2, milliseconds: 300, distance: 24 };
/** Pinch gestures rarely end at an exact scale. */
const SNAP_RATIO = 0.95;
const TRANSITION_MS = 300;
const WHEEL_END_DELAY_MS = 150;
const DRAG_THRESHOLD_PX = 5;
const MAX_WHEEL_DELTA = 25;

interface Point {
  x: number;
  y: number;
}

/**
 * Scale and position of a board. Lengths are fractions of its frame, so that resizing the window
 * preserves the position.
 */
export class ZoomTransform {
  constructor(
    readonly scale = 1,
    readonly x = 0,
    readonly y = 0,
  ) {}

  get isZoomed() {
    return this.scale > 1;
  }

  /**
   * Returns the transform that moves the point of the board at `from` to `to`, at another scale.
   */
  movePoint(from: Point, to: Point, size = this.scale) {
    const scale = Math.min(Math.max(size, 1), MAX_SCALE);
    const corner = (old: number, start: number, end: number) =>
      Math.min(Math.max(end - ((start - old) * scale) / this.scale, 1 - scale), 0);
    return new ZoomTransform(scale, corner(this.x, from.x, to.x), corner(this.y, from.y, to.y));
  }
}

/** Stores the position of a board, even while it isn't displayed. */
export interface Zoomable {
  transform: ZoomTransform;
  /**
   * Called after a gesture, when the board has its new size and a canvas can be redrawn sharply.
   */
  onZoomEnd?(): void;
}

/** The center of the touch points and the distance between them. */
interface Pinch extends Point {
  span: number;
  /** The requested scale, which may exceed the limits. */
  scale: number;
}

/**
 * Adds pan and zoom gestures to a board. It is only transformed during a gesture, and then laid out
 * at its new size, so that it is sharp. At the default scale, one finger scrolls the page.
 */
export class PanZoom {
  readonly life = new Lifetime();
  private committed = new ZoomTransform();
  private pinch?: Pinch;
  private lastTap = { time: Number.NEGATIVE_INFINITY, x: 0, y: 0 };
  private cancelCommit = () => {};

  constructor(
    private readonly frame: HTMLElement,
    private readonly content: HTMLElement,
    private readonly target: Zoomable,
    private readonly onDoubleTap?: () => void,
    private readonly onTap?: () => void,
  ) {
    const { life } = this;
    life.listen<TouchEvent>(frame, 'touchstart', (event) => this.onTouchStart(event), {
      passive: false,
    });
    life.listen<TouchEvent>(frame, 'touchmove', (event) => this.follow(event), { passive: false });
    for (const end of ['touchend', 'touchcancel']) {
      life.listen<TouchEvent>(frame, end, (event) => this.onTouchEnd(event));
    }
    life.listen<PointerEvent>(frame, 'pointerdown', (event) => this.onPointerDown(event));
    life.listen<WheelEvent>(frame, 'wheel', (event) => this.onWheel(event), { passive: false });
    life.listen<MouseEvent>(frame, 'click', (event) => this.onClick(event), { capture: true });
    this.commit();
  }

  private onTouchStart(event: TouchEvent) {
    if (event.touches.length > 1 && event.cancelable) event.preventDefault();
    this.pinch = this.pinchOf(event.touches);
  }

  private follow(event: TouchEvent) {
    const { pinch, target } = this;
    if (!pinch || (event.touches.length < 2 && !target.transform.isZoomed)) return;
    if (event.cancelable) event.preventDefault();
    const next = this.pinchOf(event.touches);
    next.scale = (pinch.scale * next.span) / pinch.span;
    this.pinch = next;
    this.show(target.transform.movePoint(pinch, next, next.scale));
  }

  private onTouchEnd({ touches }: TouchEvent) {
    this.pinch = touches.length > 0 ? this.pinchOf(touches) : undefined;
    if (!this.pinch) this.commit();
  }

  private pinchOf(touches: TouchList): Pinch {
    const [one, other = one] = touches;
    const center = {
      clientX: (one.clientX + other.clientX) / 2,
      clientY: (one.clientY + other.clientY) / 2,
    };
    const span = Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);
    return { ...this.pointOf(center), span: Math.max(span, 1), scale: this.target.transform.scale };
  }

  private pointOf({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): Point {
    const { left, top, width, height } = this.frame.getBoundingClientRect();
    return { x: (clientX - left) / width, y: (clientY - top) / height };
  }

  private onPointerDown(event: PointerEvent) {
    if (event.pointerType !== 'mouse' || event.button !== 0 || !this.target.transform.isZoomed) {
      return;
    }
    const life = new Lifetime();
    const { transform } = this.target;
    const start = this.pointOf(event);
    let dragged = false;
    life.listen<PointerEvent>(this.frame, 'pointermove', (move) => {
      dragged ||=
        Math.hypot(move.clientX - event.clientX, move.clientY - event.clientY) > DRAG_THRESHOLD_PX;
      if (!dragged) return;
      capturePointer(this.frame, event.pointerId);
      this.show(transform.movePoint(start, this.pointOf(move)));
    });
    for (const end of ['pointerup', 'pointercancel']) {
      life.listen(window, end, () => {
        life.end();
        if (dragged) this.commit();
      });
    }
  }

  /** Trackpad gestures arrive as wheel events, with `ctrlKey` set for pinches. */
  private onWheel(event: WheelEvent) {
    const { transform } = this.target;
    if (!event.ctrlKey && !transform.isZoomed) return;
    event.preventDefault();
    const point = this.pointOf(event);
    if (event.ctrlKey) {
      const step = Math.min(Math.max(event.deltaY, -MAX_WHEEL_DELTA), MAX_WHEEL_DELTA);
      this.show(transform.movePoint(point, point, transform.scale * Math.exp(-step / 100)));
    } else {
      const { clientWidth, clientHeight } = this.frame;
      const to = {
        x: point.x - event.deltaX / clientWidth,
        y: point.y - event.deltaY / clientHeight,
      };
      this.show(transform.movePoint(point, to));
    }
    this.commitAfter(WHEEL_END_DELAY_MS);
  }

  /**
   * Zooms in at a double tap, or back to the default scale. Ignores the keyboard, and controls that
   * are tapped quickly.
   */
  private onClick(event: MouseEvent) {
    if (event.detail === 0 || (event.target as Element).closest('[data-steady] button')) return;
    const { time, x, y } = this.lastTap;
    const isSecond =
      event.timeStamp - time < DOUBLE_TAP.milliseconds &&
      Math.hypot(event.clientX - x, event.clientY - y) < DOUBLE_TAP.distance;
    this.lastTap = {
      time: isSecond ? Number.NEGATIVE_INFINITY : event.timeStamp,
      x: event.clientX,
      y: event.clientY,
    };
    if (!isSecond) return this.onTap?.();
    event.stopPropagation();
    this.onDoubleTap?.();
    const { transform } = this.target;
    const point = this.pointOf(event);
    this.content.dataset.animating = '';
    this.show(
      transform.movePoint(
        point,
        point,
        transform.scale < SNAP_RATIO * DOUBLE_TAP.scale ? DOUBLE_TAP.scale : 1,
      ),
    );
    this.commitAfter(TRANSITION_MS);
  }

  private show(transform: ZoomTransform) {
    const { committed, frame, content } = this;
    this.target.transform = transform;
    const x = (transform.x - committed.x) * frame.clientWidth;
    const y = (transform.y - committed.y) * frame.clientHeight;
    content.style.transform = `translate(${x}px, ${y}px) scale(${transform.scale / committed.scale})`;
  }

  private commitAfter(milliseconds: number) {
    this.cancelCommit();
    this.cancelCommit = this.life.after(milliseconds, () => this.commit());
  }

  private commit() {
    if (this.target.transform.scale * SNAP_RATIO < 1) this.target.transform = new ZoomTransform();
    const { transform } = this.target;
    const { style, dataset } = this.content;
    this.cancelCommit();
    delete dataset.animating;
    this.committed = transform;
    this.frame.toggleAttribute('data-zoomed', transform.isZoomed);
    const size = `${100 * transform.scale}%`;
    style.transform = '';
    style.width = size;
    style.height = size; // browsers round `style.width` when it is read
    style.left = `${100 * transform.x}%`;
    style.top = `${100 * transform.y}%`;
    this.target.onZoomEnd?.();
  }
}
