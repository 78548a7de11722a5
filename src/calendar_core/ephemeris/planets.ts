import { ALL_TERMS, ARCSECONDS_PER_RADIAN, planetSum, type SeriesTable } from '../core/series';
import { jupiter } from '../data/jupiter.generated';
import { mars } from '../data/mars.generated';
import { mercury } from '../data/mercury.generated';
import { neptune } from '../data/neptune.generated';
import { pluto } from '../data/pluto.generated';
import { saturn } from '../data/saturn.generated';
import { uranus } from '../data/uranus.generated';
import { venus } from '../data/venus.generated';
import {
  DAYS_PER_CENTURY,
  LIGHT_CENTURIES_PER_AU,
  normalizeRadians,
  precessEclipticToDate,
  type RectangularPosition,
  rectangularToSpherical,
  type SphericalPosition,
  seenFrom,
} from './coordinates';
import { applyNutation, earthHeliocentric } from './sun_moon_places';

const PLUTO = 8;

interface PlanetSeries {
  table: SeriesTable;
  scale: number;
  /** Longitude and latitude in arcseconds, distance in 10^-6 AU. */
  correction: readonly [number, number, number];
}

/** Bodies 1 to 7. */
const PLANETS: readonly PlanetSeries[] = [
  { table: mercury, scale: 1e9, correction: [-0.08631, 0.00039, -0.00008] },
  { table: venus, scale: 1e9, correction: [-0.07447, 0.00006, 0.00017] },
  { table: mars, scale: 1e9, correction: [-0.07135, -0.00026, -0.00176] },
  { table: jupiter, scale: 1e8, correction: [-0.20239, 0.00273, -0.00347] },
  { table: saturn, scale: 1e8, correction: [-0.25486, 0.00276, 0.42926] },
  { table: uranus, scale: 1e8, correction: [0.24588, 0.00345, -14.46266] },
  { table: neptune, scale: 1e8, correction: [-0.95116, 0.02481, 58.30651] },
];

/** Returns heliocentric longitude (0), latitude (1; radians) or distance (2; AU) of body 1 to 7. */
export function planetSeries(
  body: number,
  coordinate: number,
  t: number,
  terms = ALL_TERMS,
): number {
  const { table, scale, correction } = PLANETS[body - 1];
  const sum = planetSum(table[coordinate], t / 10, terms) / scale;
  if (coordinate === 2) return sum + correction[2] / 1e6;
  return sum + (correction[coordinate] - (coordinate === 0 ? 0.3 * t : 0)) / ARCSECONDS_PER_RADIAN;
}

/** For the ecliptic and equinox of date, body 1 (Mercury) to 8 (Pluto). */
export function planetHeliocentric(body: number, t: number, terms = ALL_TERMS): SphericalPosition {
  if (body === PLUTO) return plutoEclipticOfDate(t);
  return {
    longitude: normalizeRadians(planetSeries(body, 0, t, terms)),
    latitude: planetSeries(body, 1, t, terms),
    distance: planetSeries(body, 2, t, terms),
  };
}

/** For the ecliptic of J2000; valid from the year -3000 to 3000. */
export function plutoSeries(t: number): RectangularPosition {
  const a = (2 * (DAYS_PER_CENTURY * t + 1825394.5)) / 2185000 - 1;
  const [x, y, z] = pluto.map(({ constant, slope, terms }) => {
    let sum = 0;
    for (let i = 0; i < terms.length; i += 3) {
      sum += terms[i] * Math.sin(terms[i + 1] * t + terms[i + 2]);
    }
    return constant + slope * a + sum / 1e7;
  });
  return { x, y, z };
}

function plutoEclipticOfDate(t: number): SphericalPosition {
  return precessEclipticToDate(rectangularToSpherical(plutoSeries(t)), t);
}

/**
 * Returns the apparent geocentric position of body 1 to 8. `flag` as in `applyNutation`; `terms`
 * truncates the series.
 */
export function planetApparent(
  body: number,
  flag: number,
  ttDays: number,
  terms = ALL_TERMS,
): SphericalPosition {
  const t = ttDays / DAYS_PER_CENTURY;
  const seenAt = (time: number, count: number) =>
    seenFrom(
      planetHeliocentric(body, time, count),
      earthHeliocentric(time, { longitude: count, latitude: count, distance: count }),
    );
  const lightTime = seenAt(t, LIGHT_TIME_TERMS).distance * LIGHT_CENTURIES_PER_AU;
  return applyNutation(flag, seenAt(t - lightTime, terms), t);
}

/** Enough for a light time accurate to the second. */
const LIGHT_TIME_TERMS = 15;
