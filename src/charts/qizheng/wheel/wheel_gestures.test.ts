import { beforeEach, expect, test, vi } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { toRadians } from '../../../calendar_core/core/numbers';
import { ZoomTransform } from '../../components/pan_zoom';
import { QizhengChartState } from '../chart_state';
import { qizhengDisplayItems } from '../engine/setting_items';
import type { QizhengSettings } from '../engine/settings';
import { openBodiesSheet, openPalaceShensha } from '../sheets';
import { changeSettings, changeSwitches } from '../stored_settings';
import { drawWheel } from './draw_wheel';
import { WHEEL_SIZE } from './pen';
import { WheelFrame } from './wheel_frame';
import { WheelGestures } from './wheel_gestures';
import type { WheelRenderer } from './wheel_renderer';

vi.mock('../sheets', () => ({ openBodiesSheet: vi.fn(), openPalaceShensha: vi.fn() }));
vi.useFakeTimers();
beforeEach(() => void vi.clearAllMocks());

/**
 * Opens the wheel of a birth in 1990 with all items, and returns functions that press and tap it.
 */
async function openWheel(theme: QizhengSettings['theme'], hidden: readonly string[] = []) {
  await changeSettings({ theme });
  const items = qizhengDisplayItems.map(({ id, label }) => [id, !hidden.includes(label)]);
  await changeSwitches('displayItems', Object.fromEntries(items));
  const birthTime = LocalDateTime.parse('1990-05-20 08:30');
  const owner = {
    name: '',
    gender: '男',
    birthTime,
    useTrueSolarTime: false,
    latitude: 40,
    longitude: 116,
  } as const;
  const state = new QizhengChartState(owner);
  const renderer = { transform: new ZoomTransform() } as WheelRenderer;
  const draw = () => {
    renderer.pen = drawWheel({
      chart: state.chart,
      owner,
      showsSecondMoment: state.isComparing,
      dark: false,
    });
    return new WheelFrame(state.chart);
  };
  const gestures = new WheelGestures(state, renderer);
  const wheel = Object.assign(new EventTarget(), {
    getBoundingClientRect: () => ({ left: 10, top: 20, width: WHEEL_SIZE / 2 }),
  });
  gestures.wheel.current = wheel as unknown as HTMLDivElement;
  gestures.start();
  const fire = (type: string, radius: number, angle: number, more = {}) => {
    const x = (WHEEL_SIZE / 2 + radius * Math.cos(toRadians(angle))) / 2;
    const y = (WHEEL_SIZE / 2 + radius * Math.sin(toRadians(angle))) / 2;
    const event = new Event(type, { cancelable: true });
    wheel.dispatchEvent(
      Object.assign(event, {
        clientX: 10 + x,
        clientY: 20 + y,
        isPrimary: true,
        button: 0,
        ...more,
      }),
    );
    return event;
  };
  const tap = (radius: number, angle: number) => {
    for (const type of ['pointerdown', 'pointerup', 'click']) fire(type, radius, angle);
    vi.advanceTimersByTime(400);
  };
  const press = (radius: number, angle: number) => {
    fire('pointerdown', radius, angle);
    vi.advanceTimersByTime(600);
    for (const type of ['pointerup', 'click']) fire(type, radius, angle);
    vi.advanceTimersByTime(400);
  };
  return { state, renderer, gestures, draw, fire, tap, press };
}

test('a long press describes the shensha of its palace and ring, and elsewhere the bodies', async () => {
  const { state, draw, press } = await openWheel('壬遁七政');
  const frame = draw();
  press(460, frame.sector(2).center + frame.heavenTurn);
  press(280, frame.sector(5).center);
  state.compareWith(LocalDateTime.parse('2026-05-20 12:00'));
  draw();
  press(265, frame.sector(7).center);
  expect(vi.mocked(openPalaceShensha).mock.calls).toEqual([
    [state, 2, '天盘'],
    [state, 5, '本命'],
    [state, 7, '流年'],
  ]);
  expect(openBodiesSheet).not.toHaveBeenCalled();
  press(200, 10);
  expect(openBodiesSheet).toHaveBeenCalledTimes(1);
});

test('a press that moves, or that a second finger joins, opens nothing, and a right click acts like a long one', async () => {
  const { draw, fire } = await openWheel('壬遁七政');
  const place = [280, draw().sector(5).center] as const;
  fire('pointerdown', ...place);
  fire('pointermove', 240, place[1]);
  vi.advanceTimersByTime(600);
  fire('pointerdown', ...place);
  fire('pointerdown', ...place, { isPrimary: false });
  vi.advanceTimersByTime(600);
  expect(openPalaceShensha).not.toHaveBeenCalled();
  fire('pointerup', ...place);
  expect(fire('contextmenu', ...place, { button: 2 }).defaultPrevented).toBe(true);
  expect(openPalaceShensha).toHaveBeenCalledTimes(1);
});

test('taps turn the palace names and move 流年, unless a second tap zooms the wheel', async () => {
  const { state, gestures, draw, fire, tap } = await openWheel('七政四余');
  const frame = draw();
  const shown = () => [state.turnedPalace, state.isComparing && state.secondMoment.year];
  tap(200, frame.sector(3).center);
  expect(shown()).toEqual([3, false]);
  tap(470, frame.ageAngle(30.5));
  expect(shown()).toEqual([undefined, 2020]);
  draw();
  fire('click', 0, 0);
  gestures.undoTap();
  vi.advanceTimersByTime(400);
  expect(shown()).toEqual([undefined, 2020]);
  await changeSwitches('displayItems', {
    [qizhengDisplayItems.find(({ label }) => label === '点击转宫')!.id]: false,
  });
  tap(0, 0);
  expect(shown()).toEqual([undefined, false]);
});

test('the spokes of 角距线 follow the pointer outside the center, unless the wheel is zoomed', async () => {
  const { state, renderer, draw, fire } = await openWheel('天星择日');
  draw();
  const drag = (radius: number, ...angles: number[]) => {
    for (const [i, angle] of angles.entries()) {
      fire(i ? 'pointermove' : 'pointerdown', radius, angle);
    }
    fire('pointerup', radius, 0);
    fire('pointermove', radius, 0);
    return Math.round(state.angleLine);
  };
  expect([drag(300, 20, 75), drag(150, 200, 210)]).toEqual([75, 75]);
  renderer.transform = new ZoomTransform(2);
  expect(drag(300, 100, 130)).toBe(75);
});

test('hides explanations that are switched off', async () => {
  const { draw, press, tap, state } = await openWheel('七政四余', [
    '神煞注解',
    '星耀参数',
    '流年切换',
    '点击转宫',
  ]);
  const frame = draw();
  press(430, frame.sector(1).center);
  press(300, 0);
  tap(470, frame.ageAngle(30));
  tap(200, frame.sector(3).center);
  expect([vi.mocked(openPalaceShensha).mock.calls, vi.mocked(openBodiesSheet).mock.calls]).toEqual([
    [],
    [],
  ]);
  expect([state.isComparing, state.turnedPalace]).toEqual([false, undefined]);
});
