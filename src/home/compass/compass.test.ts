import { expect, test } from 'vitest';
import { headingOf } from '../../app/platform/heading';
import { seatAndFacing } from './compass_state';

test.each([
  [0, '子午'],
  [7, '子午'],
  [8, '癸丁'],
  [45, '艮坤'],
  [90, '卯酉'],
  [170, '丙壬'],
  [350, '壬丙'],
  [353, '子午'],
])('returns the mountains of a house at %i degrees: %s', (heading, mountains) => {
  const { seat, facing } = seatAndFacing(heading);
  expect(seat + facing).toBe(mountains);
});

// The top edge of the device points west, so a user who holds it sideways faces north.
test.each([
  ['on an iPhone', { webkitCompassHeading: 270, alpha: 12 }],
  ['on other phones', { alpha: 90 }],
])('corrects the heading for the screen orientation %s', (_phone, reading) => {
  expect([headingOf(reading, 0), headingOf(reading, 90)]).toEqual([270, 0]);
});
