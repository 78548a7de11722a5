import { expect, test } from 'vitest';
import { Lifetime } from './lifetime';

test('runs each cleanup function once, the newest first, and later ones immediately', () => {
  const life = new Lifetime();
  const done: number[] = [];
  const [, second] = [1, 2, 3].map((number) => life.onEnd(() => done.push(number)));
  second();
  expect(done).toEqual([2]);
  life.end();
  second();
  life.onEnd(() => done.push(4));
  expect(done).toEqual([2, 3, 1, 4]);
});
