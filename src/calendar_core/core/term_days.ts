import { historicalNewMoonDay } from './historical_moons';
import { memoize } from './memoize';
import { dayNumberOf } from './solar_date';
import { newMoonMoment, termMoment } from './sun_moon';

// The calendar's civil days of solar terms and new moons. Days are day numbers, the Julian days at
// noon.

const TERM_STEP = 365.2422 / 24;
const MONTH_STEP = 29.5306;
/** Approximate days of the term and the new moon with number 0. */
const FIRST_TERM = dayNumberOf(1999, 3, 21);
const FIRST_NEW_MOON = dayNumberOf(2000, 1, 7);

/**
 * Terms followed the mean sun until the calendar reform of 1645, new moons the mean moon until 619.
 */
const TRUE_SUN_FROM = 2322140.76;
const TRUE_MOON_FROM = 1947154;
/** Terms before 221 BC and new moons before 723 BC are extrapolated. */
const MEAN_SUN_FROM = 1640643.479938;
const MEAN_MOON_FROM = 1457684.231017;

/**
 * The calendar was computed for the meridian of Beijing, 116.4° east, until 1928, and for 120° from
 * 1929 on.
 */
const ZONE_TIME_FROM = 2425612.5;
const BEIJING_LAG_DAYS = (120 - 116.3917) / 360;

/** Mean intervals between terms, each with the Julian day from which it was used. */
const MEAN_TERMS: readonly (readonly [start: number, interval: number])[] = [
  [1640650.479938, 15.218425],
  [1642476.703182, 15.21874996],
  [1683430.515601, 15.218750011],
  [1752157.640664, 15.218749978],
  [1807675.003759, 15.218620279],
  [1883627.765182, 15.218612292],
  [1907369.1281, 15.218449176],
  [1936603.140413, 15.218425],
  [1939145.52418, 15.218466998],
  [1947180.7983, 15.218524844],
  [1964362.041824, 15.218533526],
  [1987372.340971, 15.218513908],
  [1999653.819126, 15.218530782],
  [2007445.469786, 15.218535181],
  [2021324.917146, 15.218526248],
  [2047257.232342, 15.218519654],
  [2070282.898213, 15.218425],
  [2073204.87285, 15.218515221],
  [2080144.500926, 15.218530782],
  [2086703.688963, 15.218523776],
  [2110033.182763, 15.218425],
  [2111190.300888, 15.218425],
  [2113731.271005, 15.218515671],
  [2120670.840263, 15.218425],
  [2123973.309063, 15.218425],
  [2125068.997336, 15.218477932],
  [2136026.312633, 15.218472436],
  [2156099.495538, 15.218425],
  [2159021.324663, 15.218425],
  [2162308.575254, 15.218461742],
  [2178485.706538, 15.218425],
  [2178759.662849, 15.218445786],
  [2185334.0208, 15.218425],
  [2187525.481425, 15.218425],
  [2188621.191481, 15.218437494],
];

/** Mean intervals between new moons. */
const MEAN_MONTHS: readonly (readonly [start: number, interval: number])[] = [
  [1457698.231017, 29.53067166],
  [1546082.512234, 29.53085106],
  [1640640.7353, 29.5306],
  [1642472.151543, 29.53085439],
  [1683430.5093, 29.53086148],
  [1752148.041079, 29.53085097],
  [1807665.420323, 29.53059851],
  [1883618.1141, 29.5306],
  [1907360.7047, 29.5306],
  [1936596.2249, 29.5306],
  [1939135.6753, 29.5306],
];

/**
 * Corrections in days, where the court's tables put these moments on the other side of midnight.
 */
const PUBLISHED_TERMS: Readonly<Record<number, number>> = {
  [-8352]: -1,
  [-8100]: 1,
  [-6526]: -1,
  [-4646]: 1,
};
const PUBLISHED_NEW_MOONS: Readonly<Record<number, number>> = { [-1159]: 1 };

const civilDay = (moment: number) =>
  Math.floor(moment - (moment < ZONE_TIME_FROM ? BEIJING_LAG_DAYS : 0) + 0.5);

const trueTermDay = memoize((term) => civilDay(termMoment(term)) + (PUBLISHED_TERMS[term] ?? 0));

const trueNewMoonDay = memoize((lunation) => {
  const moment = newMoonMoment(lunation);
  if (moment >= TRUE_MOON_FROM - 15 && moment < TRUE_SUN_FROM - 250) {
    return historicalNewMoonDay(lunation);
  }
  return civilDay(moment) + (PUBLISHED_NEW_MOONS[lunation] ?? 0);
});

/**
 * Returns the number of the solar term whose mean time is at most 7 days after a day, less than 9
 * before it.
 */
export const termNumberNear = (day: number) => Math.floor((day + 7 - FIRST_TERM) / TERM_STEP);

const followsMeanSun = (day: number) => day >= MEAN_SUN_FROM && day < TRUE_SUN_FROM;

/** Returns the calendar day of the solar term near a day, as `termNumberNear` defines it. */
export function termDay(day: number) {
  if (followsMeanSun(day)) return meanDay(MEAN_TERMS, day + 7);
  return trueTermDay(termNumberNear(day));
}

/**
 * Returns the Julian day when the same term begins: by the mean sun in the era that used it, else
 * by the true one.
 */
export const calendarTermMoment = (day: number) =>
  followsMeanSun(day) ? meanMoment(MEAN_TERMS, day + 7) : termMoment(termNumberNear(day));

/** Returns the day of the new moon near a day: at most 14 days after it, less than 16 before it. */
export function newMoonDay(day: number) {
  if (day >= MEAN_MOON_FROM && day < TRUE_MOON_FROM) return meanDay(MEAN_MONTHS, day + 14);
  return trueNewMoonDay(Math.floor((day + 14 - FIRST_NEW_MOON) / MONTH_STEP));
}

/** The new moon of January 24, 104 BC, which by the mean moon would fall on the day before. */
const LATE_NEW_MOON = 1683461;

function meanDay(segments: typeof MEAN_TERMS, julianDay: number) {
  const day = Math.floor(meanMoment(segments, julianDay) + 0.5);
  return day === LATE_NEW_MOON - 1 ? LATE_NEW_MOON : day;
}

function meanMoment(segments: typeof MEAN_TERMS, julianDay: number) {
  const next = segments.findIndex(([start]) => start > julianDay);
  const [start, interval] = segments.at(next < 0 ? -1 : next - 1)!;
  return start + interval * Math.floor((julianDay - start) / interval);
}
