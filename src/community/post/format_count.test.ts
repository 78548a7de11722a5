import { expect, test } from 'vitest';
import { formatCount } from './format_count';

test.each([
  [999, '999'],
  [1000, '1.0k'],
  [1500, '1.5k'],
  [12_345, '1.2w'],
  [99_999, '10.0w'],
  [100_000, '10w+'],
  [123_456, '12w+'],
])('formats %i views as %s', (count, text) => expect(formatCount(count)).toBe(text));
