import { Lifetime } from '../../../app/ui/lifetime';
import { mod, toDegrees } from '../../../calendar_core/core/numbers';
import type { QizhengChartState } from '../chart_state';
import { isShown } from '../engine/settings';
import { openBodySheet, openPalaceShensha } from '../sheets';
import { hasAngleLine } from './angle_line';
import { WHEEL_SIZE } from './pen';
import { PALACES_WITHIN } from './ring_chart';
import type { WheelCanvas } from './wheel_canvas';
import { WheelFrame } from './wheel_frame';

/** A place on the wheel: the distance from the centre in the wheel's own units, and the angle. */
interface Spot {
  radius: number;
  angle: number;
}

const DOUBLE_TAP_MILLISECONDS = 250;
const HOLD_MILLISECONDS = 500;
const STILL = 8;
/** Distances from the centre. */
const TURNS_FROM = 180;
const BODIES_WITHIN = 390;

function spotOf({ clientX, clientY }: MouseEvent, wheel: Element): Spot {
  const { left, top, width } = wheel.getBoundingClientRect();
  const place = (distance: number) => (distance / width - 0.5) * WHEEL_SIZE;
  const [x, y] = [place(clientX - left), place(clientY - top)];
  return { radius: Math.hypot(x, y), angle: mod(toDegrees(Math.atan2(y, x)), 360) };
}

/** What fingers and mouse do on a wheel, beside enlarging it. */
export class WheelTouch {
  readonly life = new Lifetime();
  /** Filled by the view. */
  readonly wheel: { current: HTMLDivElement | null } = { current: null };
  private pressed?: PointerEvent;
  private turns = false;
  private held = false;
  private cancelTap = () => {};
  private cancelHold = () => {};

  constructor(
    private readonly state: QizhengChartState,
    private readonly canvas: WheelCanvas,
  ) {}

  start() {
    const wheel = this.wheel.current!;
    const listen = <E extends Event>(type: string, step: (event: E) => void) => this.life.listen(wheel, type, step);
    listen<PointerEvent>('pointerdown', (event) => this.press(event));
    listen<PointerEvent>('pointermove', (event) => this.move(event));
    for (const end of ['pointerup', 'pointercancel']) listen(end, () => this.release());
    listen<MouseEvent>('click', (event) => this.tap(event));
    listen<MouseEvent>('contextmenu', (event) => this.openMenu(event));
  }

  readonly takeBackTap = () => this.cancelTap();

  private spotOf(event: MouseEvent) {
    return spotOf(event, this.wheel.current!);
  }

  private press(event: PointerEvent) {
    this.release();
    this.held = false;
    if (!event.isPrimary || event.button !== 0) return;
    this.pressed = event;
    this.cancelHold = this.life.after(HOLD_MILLISECONDS, () => this.hold(event));
    if (!hasAngleLine(this.state.settings) || this.canvas.place.isZoomed) return;
    const { radius, angle } = this.spotOf(event);
    if (radius < TURNS_FROM) return;
    this.turns = true;
    this.state.turnAngleLine(angle);
  }

  private move(event: PointerEvent) {
    if (!this.pressed || !event.isPrimary) return;
    const { clientX, clientY } = this.pressed;
    if (Math.hypot(event.clientX - clientX, event.clientY - clientY) > STILL) this.cancelHold();
    if (this.turns) this.state.turnAngleLine(this.spotOf(event).angle);
  }

  private release() {
    this.cancelHold();
    this.pressed = undefined;
    this.turns = false;
  }

  /** Counts when no second tap follows. */
  private tap(event: MouseEvent) {
    if (this.held) return;
    const spot = this.spotOf(event);
    this.cancelTap = this.life.after(DOUBLE_TAP_MILLISECONDS, () => this.answerTap(spot));
  }

  /** The right button of a mouse holds at once; for a finger the menu would only be in the way. */
  private openMenu(event: MouseEvent) {
    event.preventDefault();
    if (event.button === 2 && !this.pressed) this.hold(event);
  }

  private hold(event: MouseEvent) {
    const { state, canvas } = this;
    const { radius, angle } = this.spotOf(event);
    const zone = canvas.pen?.zoneAt(radius, angle);
    this.held = true;
    if (zone?.of === '本命' || zone?.of === '流年' || zone?.of === '天盘') {
      if (isShown(state.settings, '神煞注解')) openPalaceShensha(state, zone.branch!, zone.of);
    } else if (isShown(state.settings, '星耀参数') && zone?.of !== 'centre' && radius < BODIES_WITHIN) {
      openBodySheet(state);
    }
  }

  /** Turns the names of the palaces, or leads to an age of the life and back to the birth. */
  private answerTap({ radius, angle }: Spot) {
    const { state, canvas } = this;
    const { settings, chart, birthMoment } = state;
    const zone = canvas.pen?.zoneAt(radius, angle);
    if (isShown(settings, '点击转宫') && settings.theme === '七政四余' && radius < PALACES_WITHIN) {
      state.turnPalace(zone?.branch);
    } else if (!isShown(settings, '流年切换')) {
      return;
    } else if (zone?.of === 'ages') {
      const days = Math.round(new WheelFrame(chart).ageAt(angle) * 365.25);
      state.turnPalace();
      state.setFlow(birthMoment.plusDays(days));
    } else if (zone?.of === 'centre') state.showNatal();
  }
}
