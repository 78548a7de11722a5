import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CoinToss } from './coin_toss';

let calm: boolean;

beforeEach(() => {
  calm = false;
  vi.useFakeTimers();
  vi.stubGlobal('matchMedia', () => ({ matches: calm }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a throw counts what the coins show once they have landed, and taps meanwhile do nothing', () => {
  const thrown: number[] = [];
  const coins = new CoinToss((value) => thrown.push(value));
  coins.toss();
  const { turns } = coins;
  coins.toss();
  vi.advanceTimersByTime(799);
  expect([coins.turns, thrown]).toEqual([turns, []]);
  vi.advanceTimersByTime(1);
  expect(thrown).toEqual([6 + coins.faces.filter(Boolean).length]);
  coins.toss();
  expect(coins.tossing).toBe(true);
});

test('who asked for reduced motion sees the throw at once', () => {
  calm = true;
  const thrown: number[] = [];
  new CoinToss((value) => thrown.push(value)).toss();
  expect(thrown).toHaveLength(1);
});

test('coins that are gone throw nothing', () => {
  const thrown: number[] = [];
  const coins = new CoinToss((value) => thrown.push(value));
  coins.toss();
  coins.life.end();
  vi.advanceTimersByTime(1000);
  expect(thrown).toEqual([]);
});

test('every line comes up as often as three coins give it', () => {
  calm = true;
  const counts = new Map([6, 7, 8, 9].map((value) => [value as number, 0]));
  const coins = new CoinToss((value) => counts.set(value, counts.get(value)! + 1));
  for (let i = 0; i < 8000; i++) coins.toss();
  const shares = [...counts.values()].map((count) => Math.round(count / 1000));
  expect(shares).toEqual([1, 3, 3, 1]);
});
