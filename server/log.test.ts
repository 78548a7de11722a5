import { afterEach, expect, test, vi } from 'vitest';
import { describeError, log } from './log';

afterEach(() => vi.restoreAllMocks());

test('prints each line from the start on, with its time, but repeats it at most every ten seconds', () => {
  const printed = vi.spyOn(console, 'log').mockImplementation(() => {});
  const clock = vi.spyOn(performance, 'now');
  for (const [seconds, line] of [
    [1, 'full'],
    [2, 'full'],
    [3, 'lost'],
    [10, 'full'],
    [11, 'full'],
    [12, 'full'],
  ] as const) {
    clock.mockReturnValue(1000 * seconds);
    log(line);
  }
  const lines = printed.mock.calls.map(([line]) => line.replace(/^\d{4}-\d\d-\d\dT[\d:.]+Z /, ''));
  expect(lines).toEqual(['full', 'lost', 'full']);
});

test('describes an error with its causes', () => {
  const refused = Object.assign(new Error(''), { code: 'ECONNREFUSED' });
  const errors = [new TypeError('fetch failed', { cause: refused }), new RangeError(), 'text'];
  expect(errors.map(describeError)).toEqual(['fetch failed: ECONNREFUSED', 'RangeError', 'text']);
});
