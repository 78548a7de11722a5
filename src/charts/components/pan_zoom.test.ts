import { beforeEach, expect, test, vi } from 'vitest';
import { PanZoom, ZoomTransform } from './pan_zoom';

vi.useFakeTimers();
beforeEach(() => void vi.stubGlobal('window', new EventTarget()));

/** A board in a frame of 200 × 100 pixels at (10, 20), without a browser. */
function openBoard() {
  const frame = Object.assign(new EventTarget(), {
    clientWidth: 200,
    clientHeight: 100,
    getBoundingClientRect: () => ({ left: 10, top: 20, width: 200, height: 100 }),
    toggleAttribute: vi.fn(),
    hasPointerCapture: () => true,
  });
  const content = { style: {} as CSSStyleDeclaration, dataset: {} as DOMStringMap };
  const board = { transform: new ZoomTransform(), onZoomEnd: vi.fn() };
  const taps: string[] = [];
  const onTap = (kind: string) => () => void taps.push(kind);
  new PanZoom(frame as never, content as never, board, onTap('double'), onTap('single'));
  /** Fires an event at a point of the frame, from (0, 0) to (1, 1). */
  const fire = (type: string, x: number, y: number, more = {}, target: EventTarget = frame) => {
    const event = new Event(type, { cancelable: true });
    const defaults = {
      clientX: 10 + 200 * x,
      clientY: 20 + 100 * y,
      button: 0,
      pointerType: 'mouse',
      detail: 1,
    };
    Object.defineProperty(event, 'target', { value: { closest: () => null } });
    target.dispatchEvent(Object.assign(event, defaults, more));
    return event;
  };
  const touch = (type: string, ...points: [x: number, y: number][]) =>
    fire(type, 0, 0, {
      touches: points.map(([x, y]) => ({ clientX: 10 + 200 * x, clientY: 20 + 100 * y })),
    });
  const position = () =>
    [board.transform.scale, board.transform.x, board.transform.y].map((one) =>
      Number(one.toFixed(2)),
    );
  return { content, board, taps, fire, touch, position };
}

test.each([
  [
    'keeps the point under the pointer',
    new ZoomTransform(),
    [0.25, 0.5],
    [0.25, 0.5],
    2,
    [2, -0.25, -0.5],
  ],
  [
    'moves with the pointer',
    new ZoomTransform(2, -0.5, -0.5),
    [0.5, 0.5],
    [0.7, 0.4],
    2,
    [2, -0.3, -0.6],
  ],
  ['stops at the edges', new ZoomTransform(2, -0.5, -0.5), [0.1, 0.9], [0.9, 0.1], 2, [2, 0, -1]],
  ['stops at three times the size', new ZoomTransform(), [1, 1], [1, 1], 9, [3, -2, -2]],
  ['returns to the frame', new ZoomTransform(2, -0.5, -0.5), [0, 0], [0, 0], 0.5, [1, 0, 0]],
] as const)('%s', (_, before, [fromX, fromY], [toX, toY], size, after) => {
  const { scale, x, y } = before.movePoint({ x: fromX, y: fromY }, { x: toX, y: toY }, size);
  expect([scale, x, y]).toEqual(after.map((value) => expect.closeTo(value)));
});

test('zooms at a double tap, and back at the next one', () => {
  const { content, board, taps, fire, position } = openBoard();
  const doubleTap = (x: number, y: number) => {
    for (let i = 0; i < 2; i++) fire('click', x, y);
    vi.advanceTimersByTime(300);
  };
  doubleTap(0.25, 0.5);
  expect([position(), content.style.width, content.style.left]).toEqual([
    [2, -0.25, -0.5],
    '200%',
    '-25%',
  ]);
  // The first when it opened.
  expect([taps, board.onZoomEnd.mock.calls.length]).toEqual([['single', 'double'], 2]);
  doubleTap(0.9, 0.9);
  expect(position()).toEqual([1, 0, 0]);
  fire('click', 0.1, 0.1);
  fire('click', 0.9, 0.1); // elsewhere
  for (let i = 0; i < 2; i++) fire('click', 0.5, 0.5, { detail: 0 }); // by keyboard
  expect(position()).toEqual([1, 0, 0]);
});

test('zooms with two fingers, and leaves one finger to the page until then', () => {
  const { touch, position } = openBoard();
  touch('touchstart', [0.5, 0.5]);
  expect([touch('touchmove', [0.5, 0.2]).defaultPrevented, position()]).toEqual([false, [1, 0, 0]]);
  expect(touch('touchstart', [0.4, 0.5], [0.6, 0.5]).defaultPrevented).toBe(true);
  touch('touchmove', [0.3, 0.5], [0.7, 0.5]);
  expect(position()).toEqual([2, -0.5, -0.5]);
  touch('touchend', [0.7, 0.5]);
  expect(touch('touchmove', [0.8, 0.4]).defaultPrevented).toBe(true);
  expect(position()).toEqual([2, -0.4, -0.6]);
  touch('touchend');
  touch('touchstart', [0.3, 0.5], [0.7, 0.5]);
  touch('touchmove', [0.41, 0.5], [0.61, 0.5]);
  touch('touchend');
  expect(position()).toEqual([1, 0, 0]); // almost, when the fingers left
});

test('zooms and moves with a trackpad, and moves with the mouse', () => {
  const { board, fire, position } = openBoard();
  expect(fire('wheel', 0.5, 0.5, { deltaX: 0, deltaY: 20, ctrlKey: false }).defaultPrevented).toBe(
    false,
  );
  for (let i = 0; i < 4; i++) fire('wheel', 0.5, 0.5, { deltaY: -25, ctrlKey: true });
  expect(position()).toEqual([2.72, -0.86, -0.86]);
  fire('wheel', 0.5, 0.5, { deltaX: 20, deltaY: -10, ctrlKey: false });
  expect(position()).toEqual([2.72, -0.96, -0.76]);
  expect(board.onZoomEnd).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(150);
  expect(board.onZoomEnd).toHaveBeenCalledTimes(2);
  fire('pointerdown', 0.5, 0.5);
  fire('pointermove', 0.51, 0.5); // still a click
  expect(position()).toEqual([2.72, -0.96, -0.76]);
  fire('pointermove', 0.7, 0.4);
  fire('pointerup', 0.7, 0.4, {}, window);
  fire('pointermove', 0.1, 0.1);
  expect(position()).toEqual([2.72, -0.76, -0.86]);
});
