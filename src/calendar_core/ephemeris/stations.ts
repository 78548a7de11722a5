import { normalizeDegrees, toDegrees } from '../core/numbers';
import { ALL_TERMS, earthSeries } from '../core/series';
import { DAYS_PER_CENTURY, TURN, wrapRadians } from './coordinates';
import { planetApparent, planetSeries } from './planets';

/** A planet's motion: plain, 伏 near the sun, 留 stationary, 速 fast, 迟 slow, 逆 retrograde. */
const MOTION = { plain: 0, hidden: 1, stationary: 2, fast: 3, slow: 4, retrograde: 5 } as const;

export interface FivePlanetTable {
  /** A code of `MOTION` for 水 金 火 木 土. */
  readonly codes: readonly number[];
  /** Degrees; 0 unless the planet is retrograde. */
  readonly stationLongitudes: readonly number[];
}

interface MotionThresholds {
  /** Degrees per day. */
  fast: number;
  slow: number;
  /** Degrees. */
  nearStation: number;
  /** Days. */
  synodicPeriod: number;
  stationOffset: number;
}

const MOTION_THRESHOLDS: readonly MotionThresholds[] = [
  { fast: 1.5, slow: 0.88, nearStation: 0.1, synodicPeriod: 116, stationOffset: 17.4 },
  { fast: 1.245, slow: 0.71, nearStation: 0.15, synodicPeriod: 584, stationOffset: 28 },
  { fast: 0.7, slow: 0.4, nearStation: 0.2, synodicPeriod: 780, stationOffset: 52 },
  { fast: 0.23, slow: 0.05, nearStation: 0.07, synodicPeriod: 399, stationOffset: 82 },
  { fast: 0.13, slow: 0.02, nearStation: 0.05, synodicPeriod: 378, stationOffset: 86 },
];

/**
 * Accurate to an arcminute, and to a few arcseconds for the last step and for comparing positions.
 */
const SEARCH_TERMS = 20;
const COMPARE_TERMS = 60;
const SEARCH_STEPS = [
  { days: 5, terms: SEARCH_TERMS },
  { days: 1, terms: SEARCH_TERMS },
  { days: 0.5, terms: SEARCH_TERMS },
  { days: 0.07305, terms: COMPARE_TERMS },
];

function validatePlanet(name: string, planet: number) {
  if (!Number.isInteger(planet) || planet < 1 || planet > 5) {
    throw new RangeError(`${name}: Expected 1..5 (${planet})`);
  }
}

function planetLongitudeDegrees(planet: number, ttDays: number, terms = ALL_TERMS): number {
  validatePlanet('bodyIndex', planet);
  return toDegrees(planetApparent(planet, 1, ttDays, terms).longitude);
}

/**
 * Returns when the planet's right ascension reverses, in days of terrestrial time, near the
 * opposition or inferior conjunction closest to `ttDays`. The first station is an outer planet's
 * earlier one and an inner planet's later one.
 */
function planetStationTime(planet: number, first: boolean, ttDays: number): number {
  validatePlanet('planetIndex', planet);
  const { synodicPeriod, stationOffset } = MOTION_THRESHOLDS[planet - 1];
  const inner = planet < 3;
  let days = ttDays;
  for (let i = 0; i < 6; i++) {
    const t = days / DAYS_PER_CENTURY;
    const ahead = wrapRadians(
      planetSeries(planet, 0, t, SEARCH_TERMS) - earthSeries(0, SEARCH_TERMS, t / 10),
    );
    days += ((inner ? -ahead : ahead) / TURN) * synodicPeriod;
  }
  days += inner === first ? stationOffset : -stationOffset;
  for (const step of SEARCH_STEPS) {
    const rightAscension = (when: number) => planetApparent(planet, 0, when, step.terms).longitude;
    const at = rightAscension(days);
    const before = wrapRadians(rightAscension(days - step.days) - at);
    const after = wrapRadians(rightAscension(days + step.days) - at);
    const bend = before + after;
    if (Math.abs(bend) > 1e-12) days += (((before - after) / bend) * step.days) / 2;
  }
  return days;
}

/** `sun` and `planets` are in degrees, in the coordinate system of the chart. */
export function fivePlanetTable(
  utDays: number,
  ttDays: number,
  sun: number,
  planets: readonly number[],
): FivePlanetTable {
  const states = MOTION_THRESHOLDS.map((thresholds, index) =>
    planetState(index + 1, thresholds, utDays, ttDays, planets[index] - sun),
  );
  return {
    codes: states.map(({ code }) => code),
    stationLongitudes: states.map(({ station }) => station),
  };
}

function planetState(
  planet: number,
  thresholds: MotionThresholds,
  utDays: number,
  ttDays: number,
  fromSun: number,
) {
  const longitudeAt = (days: number) => planetLongitudeDegrees(planet, days, COMPARE_TERMS);
  const stations = [true, false].map((first) => planetStationTime(planet, first, utDays));
  const longitude = longitudeAt(ttDays);
  const dailyMotion = separation(longitudeAt(ttDays + 1), longitude);
  const isSlow = dailyMotion <= thresholds.slow;
  const isNearStation = stations.some(
    (days) => separation(longitude, longitudeAt(days)) <= thresholds.nearStation,
  );
  const isRetrograde = (utDays - stations[0]) * (utDays - stations[1]) < 0;

  let code: number = MOTION.plain;
  if (separation(fromSun, 0) <= 3) code = MOTION.hidden;
  if (dailyMotion >= thresholds.fast && dailyMotion < 2) code = MOTION.fast;
  if (isSlow) code = MOTION.slow;
  if (isRetrograde) code = MOTION.retrograde;
  if (isSlow && isNearStation) code = MOTION.stationary;
  return { code, station: isRetrograde ? planetLongitudeDegrees(planet, stations[1]) : 0 };
}

/** The shorter arc, 0 to 180. */
function separation(a: number, b: number) {
  return Math.abs(normalizeDegrees(a - b + 180) - 180);
}
