import { afterEach, expect, test, vi } from 'vitest';
import { Lifetime } from '../lifetime';
import { firstCharacters, truncate } from '../truncate';
import { interceptSaveKey } from './save_key';
import { moveFocusByArrowKey, tabProps } from './tabs';
import { ToastService } from './toast';

afterEach(() => vi.useRealTimers());

test('offers the action of a toast until it is over, replaced, dismissed or its screen closes', () => {
  vi.useFakeTimers();
  const offer = (life?: Lifetime) => {
    const action = { label: '撤销', run: () => {}, life };
    ToastService.info('已删除', action);
    expect(ToastService.isOffering(action)).toBe(true);
    return () => ToastService.isOffering(action);
  };
  let isOffering = offer();
  vi.advanceTimersByTime(7900);
  expect(isOffering()).toBe(true);
  vi.advanceTimersByTime(200);
  expect(isOffering()).toBe(false);

  const life = new Lifetime();
  const endings = [
    () => ToastService.success('已保存'),
    ToastService.dismissAction,
    () => life.end(),
  ];
  for (const end of endings) {
    isOffering = offer(life);
    end();
    expect(isOffering()).toBe(false);
  }
  const earlier = offer();
  vi.advanceTimersByTime(5000);
  isOffering = offer();
  vi.advanceTimersByTime(5000); // the time of the earlier one is over
  expect([earlier(), isOffering()]).toEqual([false, true]);
});

test('truncates by characters, without cutting an emoji in half', () => {
  expect(firstCharacters('甲😀乙', 2)).toBe('甲😀');
  const texts = [
    truncate('甲😀', 2),
    truncate('甲😀乙', 2),
    truncate('甲乙丙丁', 3, 1),
    truncate('长'.repeat(31)),
  ];
  expect(texts).toEqual(['甲😀', '甲😀...', '甲...', `${'长'.repeat(30)}...`]);
});

test('saves by Ctrl+S and ⌘S, and leaves other keys to the browser', () => {
  const press = (key: string, ...modifiers: string[]) => {
    const preventDefault = vi.fn();
    const none = { ctrlKey: false, metaKey: false, shiftKey: false, altKey: false };
    const event = {
      key,
      preventDefault,
      ...none,
      ...Object.fromEntries(modifiers.map((name) => [`${name}Key`, true])),
    };
    return [interceptSaveKey(event as never), preventDefault.mock.calls.length];
  };
  for (const modifiers of [['ctrl'], ['meta']]) expect(press('S', ...modifiers)).toEqual([true, 1]);
  for (const modifiers of [[], ['ctrl', 'shift'], ['ctrl', 'alt']]) {
    expect(press('s', ...modifiers)).toEqual([false, 0]);
  }
  expect(press('a', 'ctrl')).toEqual([false, 0]);
});

test('moves from tab to tab by the arrow keys, around both ends', () => {
  const buttons = ['first', 'second', 'third'].map((name) => ({ name, focus: () => {} }));
  const press = (key: string, target: number) => {
    const event = { key, preventDefault: () => {}, target: buttons[target] };
    const found = moveFocusByArrowKey({
      ...event,
      currentTarget: { querySelectorAll: () => buttons },
    } as never);
    return (found as { name?: string } | undefined)?.name;
  };
  const moves = [
    press('ArrowRight', 0),
    press('ArrowRight', 2),
    press('ArrowLeft', 0),
    press('Enter', 0),
  ];
  expect(moves).toEqual(['second', 'first', 'third', undefined]);
  // A single tab stop.
  expect([true, false].map((isShown) => tabProps(isShown).tabIndex)).toEqual([0, -1]);
});
