import { Lifetime } from '../../../app/ui/lifetime';
import { mod } from '../../../calendar_core/core/numbers';
import { toDegrees } from '../../../calendar_core/ephemeris/frame';
import type { QizhengChartState } from '../chart_state';
import { THEME } from '../engine/settings';
import { WheelFrame } from './frame';
import { WHEEL_SIZE } from './pen';
import { isShown } from './ring_steps';

/** A place on the wheel: the distance from the centre in the wheel's own units, and the angle. */
interface Spot {
  radius: number;
  angle: number;
}

const DOUBLE_TAP_MILLISECONDS = 250;
const HOLD_MILLISECONDS = 500;
const STILL = 8;
const TURNS_FROM = 180;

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
    private readonly isZoomed: () => boolean,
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
    const { settings } = this.state;
    if (!isShown(settings, '角距线') || settings.theme === THEME.starOfficials || this.isZoomed()) return;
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
    this.cancelTap = this.life.after(DOUBLE_TAP_MILLISECONDS, () => tapWheel(this.state, spot));
  }

  /** The right button of a mouse holds at once; for a finger the menu would only be in the way. */
  private openMenu(event: MouseEvent) {
    event.preventDefault();
    if (event.button === 2 && !this.pressed) this.hold(event);
  }

  private hold(_event: MouseEvent) {
    this.held = true;
  }
}

const isWithin = ({ radius }: Spot, from: number, to: number) => from <= radius && radius <= to;

/** Turns the names of the palaces, or leads to an age of the life and back to the birth. */
function tapWheel(state: QizhengChartState, spot: Spot) {
  const { settings, flow, result } = state;
  const isRenDun = settings.theme === THEME.renDun;
  if (!isRenDun && settings.theme !== THEME.sevenGovernors) return;
  const frame = new WheelFrame(result.model);
  if (!isRenDun && isShown(settings, '点击转宫') && spot.radius <= 240) {
    const isNearer = spot.radius < (flow ? 130 : 150);
    return state.turnPalace(isNearer ? undefined : frame.branchAt(spot.angle));
  }
  if (!isShown(settings, '流年切换')) return;
  const isOnAges = isRenDun && (flow ? isWithin(spot, 325, 345) : isWithin(spot, 310, 335));
  if (isOnAges || isWithin(spot, 460, 520)) {
    state.turnPalace();
    state.setFlow(state.birthMoment.plusDays(Math.round(frame.ageAt(spot.angle) * 365.25)));
  } else if (spot.radius < 55) state.showNatal();
}
