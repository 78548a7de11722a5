import { expect, test } from 'vitest';
import { headingOf } from '../../app/platform/heading';
import { magneticDeclination } from '../../app/platform/magnetic_declination';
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

// Test values published with the World Magnetic Model, and Beijing.
test.each([
  [80, 0, 1.28],
  [0, 120, -0.16],
  [-80, -120, 68.78],
  [39.9, 116.4, -7.5],
])('computes the magnetic declination at %f, %f as %f degrees east', (latitude, longitude, declination) => {
  expect(magneticDeclination({ latitude, longitude }, new Date('2025-01-01T00:00:00Z'))).toBeCloseTo(declination, 1);
});
