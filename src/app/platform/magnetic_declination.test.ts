import { expect, test } from 'vitest';
import { magneticDeclination } from './magnetic_declination';

// Test values published with the World Magnetic Model, and Beijing.
test.each([
  [80, 0, 1.28],
  [0, 120, -0.16],
  [-80, -120, 68.78],
  [39.9, 116.4, -7.5],
])(
  'computes the magnetic declination at %f, %f as %f degrees east',
  (latitude, longitude, declination) => {
    expect(
      magneticDeclination({ latitude, longitude }, new Date('2025-01-01T00:00:00Z')),
    ).toBeCloseTo(declination, 1);
  },
);
