import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CoinToss } from './coin_toss';

let reducedMotion: boolean;

beforeEach(() => {
  reducedMotion = false;
  vi.useFakeTimers();
  vi.stubGlobal('matchMedia', () => ({ matches: reducedMotion }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('reports a throw when the coins have landed and ignores taps until then', () => {
  const thrown: number[] = [];
  const coins = new CoinToss((value) => thrown.push(value));
  coins.toss();
  const { halfTurns } = coins;
  coins.toss();
  vi.advanceTimersByTime(799);
  expect([coins.halfTurns, thrown]).toEqual([halfTurns, []]);
  vi.advanceTimersByTime(1);
  expect(thrown).toEqual([6 + coins.faces.filter(Boolean).length]);
  coins.toss();
  expect(coins.tossing).toBe(true);
});

test('reports a throw immediately with reduced motion', () => {
  reducedMotion = true;
  const thrown: number[] = [];
  new CoinToss((value) => thrown.push(value)).toss();
  expect(thrown).toHaveLength(1);
});

test('reports no throw after the screen was closed', () => {
  const thrown: number[] = [];
  const coins = new CoinToss((value) => thrown.push(value));
  coins.toss();
  coins.life.end();
  vi.advanceTimersByTime(1000);
  expect(thrown).toEqual([]);
});

test('produces each kind of line as often as three coins do', () => {
  reducedMotion = true;
  const counts = new Map([6, 7, 8, 9].map((value) => [value as number, 0]));
  const coins = new CoinToss((value) => counts.set(value, counts.get(value)! + 1));
  for (let i = 0; i < 8000; i++) coins.toss();
  const shares = [...counts.values()].map((count) => Math.round(count / 1000));
  expect(shares).toEqual([1, 3, 3, 1]);
});
