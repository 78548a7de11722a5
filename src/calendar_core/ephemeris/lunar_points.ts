import { toRadians } from '../core/numbers';
import { ALL_TERMS, moonSeries, nutationShort } from '../core/series';
import {
  DAYS_PER_CENTURY,
  normalizeRadians,
  type SphericalPosition,
  TURN,
  wrapRadians,
} from './coordinates';

export interface TruePointFlags {
  /** Nonzero for true nodes, where the Moon crosses the ecliptic, 0 for mean nodes. */
  readonly trueNodes: number;
  readonly trueApogee: number;
}

export const ASCENDING_NODE = 11;
export const DESCENDING_NODE = 12;
export const APOGEE = 13;
/** 紫气, an imaginary body that orbits evenly, once in 28 years. */
export const PURPLE_QI = 14;
export const PERIGEE = 15;

/** Periods are in centuries. */
const DAY = 1 / DAYS_PER_CENTURY;
const DRACONIC_MONTH = 0.0007450300019164955;
const ANOMALISTIC_MONTH = 0.0007544024607802875;
const SAMPLE_STEP = 0.0007544147843942505;
const BACK_OFF = 0.001508829568788501;
const MEAN_INCLINATION = 0.08988445647770797;

/** The Moon's longitude and the time when it passes a node or an apsis. */
interface Passage {
  longitude: number;
  t: number;
}

/** Returns the apparent position of body 11 to 15, at distance 1. */
export function lunarPointPosition(
  body: number,
  flags: TruePointFlags,
  ttDays: number,
): SphericalPosition {
  const t = ttDays / DAYS_PER_CENTURY;
  const { longitude, latitude } = geometricPoint(body, flags, ttDays);
  return {
    longitude: normalizeRadians(longitude + nutationShort(t).longitude),
    latitude,
    distance: 1,
  };
}

function geometricPoint(
  body: number,
  flags: TruePointFlags,
  ttDays: number,
): Omit<SphericalPosition, 'distance'> {
  const t = ttDays / DAYS_PER_CENTURY;
  switch (body) {
    case ASCENDING_NODE:
    case DESCENDING_NODE: {
      const ascending = body === ASCENDING_NODE;
      const mean = toRadians((ascending ? 125.044555 : 305.044555) + meanNodeMotion(t));
      return {
        longitude: flags.trueNodes ? trueNodeLongitude(ascending, ttDays) : mean,
        latitude: 0,
      };
    }
    case APOGEE:
    case PERIGEE:
      return flags.trueApogee
        ? trueApsis(body === PERIGEE, ttDays)
        : meanApsis(body === PERIGEE ? 83.353243 : 263.353243, t);
    case PURPLE_QI:
      return {
        longitude: toRadians((ttDays + 9059.833333333489) * 0.035200321903032655 + 230.5),
        latitude: 0,
      };
    default:
      throw new RangeError(`bodyIndex: ${body}`);
  }
}

/** In degrees since J2000.0. */
const meanNodeMotion = (t: number) =>
  t * (-1934.1361849 + t * (0.0020762 + t * (1 / 467410 - t / 60616000)));

function meanApsis(base: number, t: number) {
  const degrees = base + t * (4069.0137111 + t * (-0.0103238 + t * (-1 / 80053 + t / 18999000)));
  const fromNode = toRadians(degrees - (305.044555 + meanNodeMotion(t)));
  return {
    longitude: toRadians(degrees),
    latitude: Math.atan(Math.tan(MEAN_INCLINATION) * Math.sin(fromNode)),
  };
}

/** Returns the Moon's passage of a node nearest to `t`. */
function lunarNodePassage(ascending: boolean, t: number): Passage {
  const start = (ascending ? 21 : 35) * DAY;
  let time = start + Math.floor((t - start) / DRACONIC_MONTH + 0.5) * DRACONIC_MONTH;
  const latitude = (terms: number, at: number) => moonSeries(1, terms, at);
  const slope = (terms: number, step: number) =>
    (latitude(terms, time + step) - latitude(terms, time)) / step;
  time -= latitude(10, time) / slope(10, 0.5 * DAY);
  const finalSlope = slope(40, 0.05 * DAY);
  time -= latitude(40, time) / finalSlope;
  time -= latitude(ALL_TERMS, time) / finalSlope;
  return { longitude: moonLongitude(time), t: time };
}

/**
 * Each step fits a parabola to three distances, ever closer together and computed with more terms.
 */
const APSIS_REFINEMENTS = [
  { step: DAY, terms: 10 },
  { step: 0.5 * DAY, terms: 20 },
  { step: DAY / 72, terms: ALL_TERMS },
];

/** Returns the Moon's passage of its perigee or apogee near `t`. */
function lunarApsisPassage(perigee: boolean, t: number): Passage {
  const start = (perigee ? -10.3302 : 3.4471) * DAY;
  let time = start + Math.floor((t - start) / ANOMALISTIC_MONTH + 0.5) * ANOMALISTIC_MONTH;
  for (const { step, terms } of APSIS_REFINEMENTS) {
    const before = moonSeries(2, terms, time - step);
    const at = moonSeries(2, terms, time);
    const after = moonSeries(2, terms, time + step);
    time += (((before - after) / (before + after - 2 * at)) * step) / 2;
  }
  return { longitude: moonLongitude(time), t: time };
}

const moonLongitude = (t: number) => normalizeRadians(moonSeries(0, ALL_TERMS, t));

/** Returns five consecutive passages around a time. `passageNear` finds the one near `t`. */
function passagesAround(ttDays: number, passageNear: (t: number) => Passage): Passage[] {
  const passages: Passage[] = [];
  let t = ttDays / DAYS_PER_CENTURY - BACK_OFF;
  for (let i = 0; i < 5; i++) {
    const passage = passageNear(t);
    passages.push(passage);
    t = passage.t + SAMPLE_STEP;
  }
  return passages;
}

/** Interpolates the node between passages of the Moon, since it is only known at a passage. */
function trueNodeLongitude(ascending: boolean, ttDays: number): number {
  const passages = passagesAround(ttDays, (t) => lunarNodePassage(ascending, t));
  return interpolateLongitude(passages, ttDays);
}

function trueApsis(perigee: boolean, ttDays: number) {
  const passages = passagesAround(ttDays, (t) => lunarApsisPassage(perigee, t));
  const longitude = interpolateLongitude(passages, ttDays);
  // Nodes are sampled by their own month: at the interval of the apsis, one passage may be found
  // twice.
  const fromNode = wrapRadians(longitude - trueNodeLongitude(false, ttDays));
  return {
    longitude,
    latitude: -Math.atan(
      Math.tan(lunarInclination(passages.at(-1)!.t + SAMPLE_STEP)) * Math.sin(fromNode),
    ),
  };
}

/** Returns the Moon's greatest latitude in the month after `t`. */
function lunarInclination(t: number): number {
  const latitude = (at: number) => Math.abs(moonSeries(1, ALL_TERMS, at));
  let best = t;
  let greatest = latitude(t);
  for (let days = 0.5; days <= 27.3; days += 0.5) {
    const value = latitude(t + days * DAY);
    if (value > greatest) {
      best = t + days * DAY;
      greatest = value;
    }
  }
  const precision = 0.00001 * DAY;
  let left = best - 0.5 * DAY;
  let right = best + 0.5 * DAY;
  while (right - left > precision) {
    const middle = (left + right) / 2;
    if (latitude(middle - precision) < latitude(middle + precision)) left = middle;
    else right = middle;
  }
  return latitude((left + right) / 2);
}

/** Fits a parabola to three adjacent passages. */
function interpolateLongitude(passages: readonly Passage[], days: number): number {
  const samples = passages
    .map(({ t, longitude }) => ({ days: t * DAYS_PER_CENTURY, longitude }))
    .sort((a, b) => a.days - b.days);
  const unwrapped: number[] = [];
  for (const { longitude } of samples) {
    const last = unwrapped.at(-1) ?? longitude;
    let step = longitude - last;
    if (step > Math.PI) step -= TURN;
    else if (step < -Math.PI) step += TURN;
    unwrapped.push(last + step);
  }
  for (let j = 1; j <= samples.length - 2; j++) {
    if (days < samples[j].days || days >= samples[j + 1].days) continue;
    const t0 = samples[j - 1].days;
    const t1 = samples[j].days;
    const t2 = samples[j + 1].days;
    return normalizeRadians(
      (unwrapped[j - 1] * (days - t1) * (days - t2)) / ((t0 - t1) * (t0 - t2)) +
        (unwrapped[j] * (days - t0) * (days - t2)) / ((t1 - t0) * (t1 - t2)) +
        (unwrapped[j + 1] * (days - t0) * (days - t1)) / ((t2 - t0) * (t2 - t1)),
    );
  }
  return normalizeRadians(unwrapped.at(-1)!);
}
