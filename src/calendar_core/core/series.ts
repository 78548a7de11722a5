import { earth } from '../data/earth.generated';
import { moon } from '../data/moon.generated';

export const ARCSECONDS_PER_RADIAN = 206264.80624709636;

/** As a number of terms: sums a whole series instead of its largest terms. */
export const ALL_TERMS = -1;

/** Terms by coordinate and power of time, flattened into one array. */
export type SeriesTable = readonly (readonly Float64Array[])[];

/** Returns how many values of block `index` a sum of `terms` terms of the first block uses. */
function valuesUsed(
  blocks: readonly Float64Array[],
  index: number,
  terms: number,
  width: number,
): number {
  const size = blocks[index].length;
  if (terms === ALL_TERMS) return size;
  const share =
    Math.floor((width * terms * size) / blocks[0].length + 0.5) + (index > 0 ? width : 0);
  return Math.min(share, size);
}

/** Evaluates Σ time^j · Σ A·cos(B + C·time), the form of the series of Earth and planets. */
export function planetSum(
  blocks: readonly Float64Array[],
  time: number,
  terms = ALL_TERMS,
): number {
  let sum = 0;
  for (let power = blocks.length - 1; power >= 0; power--) {
    const block = blocks[power];
    const end = valuesUsed(blocks, power, terms, 3);
    let blockSum = 0;
    for (let i = 0; i < end; i += 3) {
      blockSum += block[i] * Math.cos(block[i + 1] + block[i + 2] * time);
    }
    sum = sum * time + blockSum;
  }
  return sum;
}

/**
 * Returns the Earth's heliocentric longitude (0) or latitude (1) in radians or distance (2) in AU,
 * for the ecliptic and equinox of date. `millennia` are in terrestrial time since J2000.0.
 */
export function earthSeries(coordinate: number, terms: number, millennia: number): number {
  const correction = earthSeriesCorrection(coordinate, millennia);
  return planetSum(earth[coordinate], millennia, terms) / 1e10 + correction;
}

function earthSeriesCorrection(coordinate: number, t: number): number {
  switch (coordinate) {
    case 0:
      return (-0.0728 + t * (-2.7702 + t * (-1.1019 - 0.0996 * t))) / ARCSECONDS_PER_RADIAN;
    case 1:
      return (t * (0.0004 + t * (0.0004 - 0.0026 * t))) / ARCSECONDS_PER_RADIAN;
    case 2:
      return (-0.002 + t * (0.0044 + t * (0.0213 - 0.025 * t))) / 1e6;
    default:
      throw new RangeError(
        `coordinateIndex: Earth coordinate index must be 0, 1 or 2 (${coordinate})`,
      );
  }
}

/**
 * Returns the Moon's geocentric longitude (0) or latitude (1) in radians or distance (2) in km, for
 * the ecliptic and equinox of date. `t` is in Julian centuries of terrestrial time since J2000.0.
 * The longitude isn't normalized.
 */
export function moonSeries(row: number, terms: number, t: number): number {
  const blocks = moon[row];
  const t2 = (t * t) / 1e4;
  const t3 = (t * t * t) / 1e8;
  const t4 = t3 * t;
  let sum = 0;
  for (let power = blocks.length - 1; power >= 0; power--) {
    const block = blocks[power];
    const end = valuesUsed(blocks, power, terms, 6);
    let blockSum = 0;
    for (let i = 0; i < end; i += 6) {
      const phase =
        block[i + 1] + block[i + 2] * t + block[i + 3] * t2 + block[i + 4] * t3 + block[i + 5] * t4;
      blockSum += block[i] * Math.cos(phase);
    }
    sum = sum * t + blockSum;
  }
  if (row === 2) return sum;
  return (row === 0 ? sum + moonMeanLongitude(t) : sum) / ARCSECONDS_PER_RADIAN;
}

/** Includes the general precession; in arcseconds. */
function moonMeanLongitude(t: number): number {
  const mean =
    3.81034409 +
    t * (8399.684730072 + t * (-0.00003319 + t * (0.0000000311 - 0.0000000002033 * t)));
  const precession =
    t * (5028.792262 + t * (1.1124406 + t * (0.00007699 + t * (-0.000023479 - 0.0000000178 * t))));
  const farFuture = t > 10 ? -0.866 + (t - 10) * (1.43 + 0.054 * (t - 10)) : 0;
  return mean * ARCSECONDS_PER_RADIAN + precession + farFuture;
}

export interface Nutation {
  /** Δψ, radians. */
  readonly longitude: number;
  /** Δε, radians. */
  readonly obliquity: number;
}

/** Argument φ0 + φ1·T + φ2·T², amplitudes in longitude and obliquity in 0.01″. */
const shortNutationTerms = [
  [2.1824, -33.75705, 0.000036, -1720, 920],
  [3.5069, 1256.66393, 0.000011, -132, 57],
  [1.3375, 16799.4182, -0.000051, -23, 10],
  [4.3649, -67.5141, 0.000072, 21, -9],
  [0.04, -628.302, 0, -14, 0],
  [2.36, 8328.691, 0, 7, 0],
  [3.46, 1884.966, 0, -5, 2],
  [5.44, 16833.175, 0, -4, 2],
  [3.69, 25128.11, 0, -3, 0],
  [3.55, 628.362, 0, 2, 0],
];

/** Accurate to about 0.1″. `t` is in Julian centuries of terrestrial time since J2000.0. */
export function nutationShort(t: number): Nutation {
  let longitude = -1.742 * t * Math.sin(2.1824 - 33.75705 * t + 0.000036 * t * t);
  let obliquity = 0;
  for (const [p0, p1, p2, inLongitude, inObliquity] of shortNutationTerms) {
    const phase = p0 + p1 * t + p2 * t * t;
    longitude += inLongitude * Math.sin(phase);
    obliquity += inObliquity * Math.cos(phase);
  }
  return {
    longitude: longitude / 100 / ARCSECONDS_PER_RADIAN,
    obliquity: obliquity / 100 / ARCSECONDS_PER_RADIAN,
  };
}
