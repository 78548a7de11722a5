import { expect, test } from 'vitest';
import { ringSegmentPath } from './polar';

test('draws a segment clockwise from the top', () => {
  const top = '0.000 -2.000';
  const right = '2.000 -0.000';
  expect(ringSegmentPath(1, 2, 0, 90)).toBe(
    `M0.000 -1.000L${top}A2 2 0 0 1 ${right}L1.000 -0.000A1 1 0 0 0 0.000 -1.000Z`,
  );
});
