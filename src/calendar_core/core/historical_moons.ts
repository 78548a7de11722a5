import { mod } from './numbers';
import { dayNumberOf } from './solar_date';
import { newMoonMoment } from './sun_moon';

// First days of the lunar months from 619 to 1644, by the rules of the court's astronomers. Times
// are day numbers plus the fraction of the day since midnight.

const yearStart = (year: number) => dayNumberOf(year, 1, 10);
const MEAN_MOON_FROM = yearStart(645);
const POSTPONED_FROM = yearStart(665);
const SHOUSHI_FROM = yearStart(1281);

/** Degrees east; the capitals lay between 109° and 120°. */
const CAPITAL_LONGITUDE = 113;

/** From 645 to 664 months followed the mean moon, as in the calendar of 619. */
const MEAN_MONTH = 384075 / 13006;
const MEAN_NEW_MOON_OF_644 = 1956618.2416577;

/**
 * Corrections in days for months that began a day off the rules, known from leap months: 1001
 * repeated the twelfth month, and in 1270 the court moved the leap month so that the solstice fell
 * on the first of the eleventh.
 */
const EXCEPTIONS: Readonly<Record<number, number>> = { [-12343]: 1, [-9017]: -1 };

export function historicalNewMoonDay(lunation: number) {
  const newMoon = newMoonMoment(lunation) + 0.5 + (CAPITAL_LONGITUDE - 120) / 360;
  return Math.floor(monthBeginning(newMoon)) + (EXCEPTIONS[lunation] ?? 0);
}

function monthBeginning(newMoon: number) {
  if (newMoon >= SHOUSHI_FROM) return shoushiNewMoon(newMoon);
  // After a new moon in the last quarter of a day, the month began on the next one, so that the old
  // moon wasn't visible on its last morning.
  if (newMoon >= POSTPONED_FROM) return newMoon + 0.25;
  if (newMoon < MEAN_MOON_FROM) return newMoon;
  return (
    MEAN_NEW_MOON_OF_644 + Math.round((newMoon - MEAN_NEW_MOON_OF_644) / MEAN_MONTH) * MEAN_MONTH
  );
}

// 授时历 of 1281, used until 1644 under another name. Times are in days, angles in degrees of
// 365.25 per circle.
const YEAR = 365.2425;
const MONTH = 29.530593;
const ANOMALISTIC_MONTH = 27.5546;
/** The winter solstice of December 14, 1280, and the days since new moon and perigee. */
const SOLSTICE = dayNumberOf(1280, 12, 14) + 0.06;
const SINCE_NEW_MOON = 20.205;
const SINCE_PERIGEE = 13.0205;
/** The same intervals as first published, before their correction in 1284. */
const FIRST_SINCE_NEW_MOON = 20.185;
const FIRST_SINCE_PERIGEE = 13.1904;
const IMPROVED_FROM = yearStart(1284);

/** Returns the new moon of this calendar that is closest to the true one. */
function shoushiNewMoon(trueNewMoon: number) {
  const improved = trueNewMoon >= IMPROVED_FROM;
  const firstMonth = improved ? SINCE_NEW_MOON : FIRST_SINCE_NEW_MOON;
  const sinceSolstice =
    Math.round((trueNewMoon - SOLSTICE + firstMonth) / MONTH) * MONTH - firstMonth;
  const sincePerigee = sinceSolstice + (improved ? SINCE_PERIGEE : FIRST_SINCE_PERIGEE);
  const moon = moonAhead(sincePerigee);
  return SOLSTICE + sinceSolstice + ((sunAhead(sinceSolstice) - moon.degrees) * 0.082) / moon.speed;
}

const cubic = (a: number, b: number, c: number) => (x: number) => (a - (b + c * x) * x) * x * 1e-8;
const winterSun = cubic(5133200, 24600, 31);
const summerSun = cubic(4870600, 22100, 27);
const moonCurve = cubic(11110000, 28100, 325);
const WINTER_QUARTER = 88.909225;
const SUMMER_QUARTER = 93.712025;

/**
 * Returns how far the sun is ahead of its mean position: fast around the winter solstice, slow
 * around the summer one.
 */
function sunAhead(sinceSolstice: number) {
  const day = mod(sinceSolstice, YEAR);
  const [x, sign] = day < YEAR / 2 ? [day, 1] : [YEAR - day, -1];
  return (
    sign * (x <= WINTER_QUARTER ? winterSun(x) : summerSun(WINTER_QUARTER + SUMMER_QUARTER - x))
  );
}

/**
 * Returns the same for the moon, with its speed in degrees per 0.082 days, the step of the
 * calendar's tables.
 */
function moonAhead(sincePerigee: number) {
  const half = ANOMALISTIC_MONTH / 2;
  const day = mod(sincePerigee, ANOMALISTIC_MONTH);
  const step = (day % half) * 12.2;
  const x = Math.max(0, step < 84 ? step : 168 - step);
  const change = Math.abs(moonCurve(Math.min(84, Math.floor(x) + 1)) - moonCurve(Math.floor(x)));
  const swift = day < half === step < 84;
  return {
    degrees: (day < half ? 1 : -1) * moonCurve(x),
    speed: 1.0962 + (swift ? change : -change),
  };
}
