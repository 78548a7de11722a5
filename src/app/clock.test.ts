import { autorun } from 'mobx';
import { expect, test, vi } from 'vitest';
import { today } from './clock';

test('a page left open over midnight tells the new day, and nothing ticks once it is closed', () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 59, 58) });
  const seen: string[] = [];
  const close = autorun(() => seen.push(today().text));
  vi.advanceTimersByTime(5000);
  expect(seen).toEqual(['2026年12月31日', '2027年1月1日']);
  const wakeUps = vi.spyOn(globalThis, 'setTimeout');
  vi.advanceTimersByTime(120_000);
  expect(wakeUps).toHaveBeenCalledTimes(2);
  close();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});
