import { memoize } from './memoize';
import { evaluatePolynomial } from './numbers';
import { ALL_TERMS, ARCSECONDS_PER_RADIAN, earthSeries, moonSeries, nutationShort } from './series';

// Times of solar terms and new moons. Moments are Julian days at UTC+8, `t` is in Julian centuries
// of dynamical time since J2000.0, angles are in radians. Longitudes and elongations aren't
// normalized to one turn, since the turns identify the year or month.

const J2000 = 2451545;
const TURN = 2 * Math.PI;
const TERM_ANGLE = Math.PI / 12;
const CENTURY_DAYS = 36525;
const CHINA_OFFSET_DAYS = 1 / 3;

// Mean values at J2000.0, and their growth per century.
const MEAN_EARTH_LONGITUDE = 1.75347;
const MEAN_SUN_RATE = 628.3319653318;
const MEAN_ELONGATION = -1.08472;
const MEAN_ELONGATION_RATE = 7771.37714500204;

/** How far the moon moves while its light travels to the earth. */
const MOON_ABERRATION = 0.0000034;

/**
 * Start year, then coefficients of a polynomial whose variable runs from 0 to 10 until the year of
 * the next row.
 */
export const DELTA_T: readonly (readonly number[])[] = [
  [-4000, 108371.7, -13036.8, 392, 0],
  [-500, 17201, -627.82, 16.17, -0.3413],
  [-150, 12200.6, -346.41, 5.403, -0.1593],
  [150, 9113.8, -328.13, -1.647, 0.0377],
  [500, 5707.5, -391.41, 0.915, 0.3145],
  [900, 2203.4, -283.45, 13.034, -0.1778],
  [1300, 490.1, -57.35, 2.085, -0.0072],
  [1600, 120, -9.81, -1.532, 0.1403],
  [1700, 10.2, -0.91, 0.51, -0.037],
  [1800, 13.4, -0.72, 0.202, -0.0193],
  [1830, 7.8, -1.81, 0.416, -0.0247],
  [1860, 8.3, -0.13, -0.406, 0.0292],
  [1880, -5.4, 0.32, -0.183, 0.0173],
  [1900, -2.3, 2.06, 0.169, -0.0135],
  [1920, 21.2, 1.69, -0.304, 0.0167],
  [1940, 24.2, 1.22, -0.064, 0.0031],
  [1960, 33.2, 0.51, 0.231, -0.0109],
  [1980, 51, 1.29, -0.026, 0.0032],
  [2000, 63.87, 0.1, 0, 0],
  [2005, 64.7, 0.21, 0, 0],
  [2012, 66.8, 0.22, 0, 0],
  [2016, 68.1024, 0.5456, -0.0542, -0.001172],
  [2020, 69.3612, 0.0422, -0.0502, 0.006216],
  [2024, 69.1752, -0.0335, -0.0048, 0.000811],
  [2028, 69.0206, -0.0275, 0.0055, -0.000014],
  [2032, 68.9981, 0.0163, 0.0054, 0.000006],
  [2036, 69.1498, 0.0599, 0.0053, 0.000026],
  [2040, 69.4751, 0.1035, 0.0051, 0.000046],
  [2044, 69.9737, 0.1469, 0.005, 0.000066],
  [2048, 70.6451, 0.1903, 0.0049, 0.000085],
  [2050],
];
const DELTA_T_2050 = 71.0457;

/** Returns dynamical time minus universal time in seconds. Integer years begin on January 1. */
function calendarDeltaT(year: number) {
  if (year >= 2050) {
    const parabola = (y: number) => -20 + 31 * ((y - 1820) / 100) ** 2;
    const gap = parabola(2050) - DELTA_T_2050;
    return parabola(year) - Math.max(0, ((2150 - year) / 100) * gap);
  }
  return deltaTFromRows(DELTA_T, year);
}

/** The year must be before that of the last row. */
export function deltaTFromRows(rows: readonly (readonly number[])[], year: number) {
  const next = Math.max(
    1,
    rows.findIndex(([from]) => from > year),
  );
  const [from, ...coefficients] = rows[next - 1];
  return evaluatePolynomial(coefficients, ((year - from) / (rows[next][0] - from)) * 10);
}

function clockMoment(t: number) {
  const days = t * CENTURY_DAYS;
  return days - calendarDeltaT(days / 365.2425 + 2000) / 86400 + CHINA_OFFSET_DAYS + J2000;
}

function aberration(t: number) {
  const eccentricity = 0.016708634 - 0.000042037 * t - 0.0000001267 * t * t;
  const anomaly = 628.301955 * t - 0.043126 - 0.000002732 * t * t;
  return ((eccentricity * Math.cos(anomaly) + 1) * -20.49552) / ARCSECONDS_PER_RADIAN;
}

function sunLongitude(terms: number, t: number) {
  return earthSeries(0, terms, t / 10) + aberration(t) + Math.PI;
}

/** Returns how fast the longitude of the sun grows, in radians per century. */
function sunRate(t: number) {
  const a = 628.307585 * t;
  const yearly = 21 * Math.sin(1.527 + a) + 0.44 * Math.sin(1.48 + 2 * a);
  return 628.332 + yearly + 0.129 * Math.sin(5.82 + a) * t + 0.00055 * Math.sin(4.21 + a) * t * t;
}

/** Returns how fast the longitude of the moon grows, in radians per century. */
function moonRate(t: number) {
  return (
    8399.71 -
    914 * Math.sin(0.7848 + 8328.691425 * t + 0.0001523 * t * t) -
    179 * Math.sin(2.543 + 15542.7543 * t) -
    160 * Math.sin(0.1874 + 7214.0629 * t) -
    62 * Math.sin(3.14 + 16657.3828 * t) -
    34 * Math.sin(4.827 + 16866.9323 * t) -
    22 * Math.sin(4.9 + 23871.4457 * t) -
    12 * Math.sin(2.59 + 14914.4523 * t)
  );
}

/** Returns how far the moon is ahead of the sun. Nutation is omitted, since it moves both alike. */
function elongation(moonTerms: number, sunTerms: number, t: number) {
  return moonSeries(0, moonTerms, t) - MOON_ABERRATION - sunLongitude(sunTerms, t);
}

/** Returns the moment when the sun's apparent longitude reaches an angle. */
function solarLongitudeTime(longitude: number) {
  const missing = (terms: number, t: number) =>
    longitude - sunLongitude(terms, t) - nutationShort(t).longitude;
  let t = (longitude - MEAN_EARTH_LONGITUDE - Math.PI) / MEAN_SUN_RATE;
  t += missing(10, t) / sunRate(t);
  t += missing(ALL_TERMS, t) / sunRate(t);
  return clockMoment(t);
}

/**
 * Returns the moment when the moon is `angle` ahead of the sun: 0 is new moon, π full moon, and
 * each month adds 2π.
 */
function moonPhaseTime(angle: number) {
  let t = (angle - MEAN_ELONGATION) / MEAN_ELONGATION_RATE;
  t += (angle - elongation(3, 3, t)) / MEAN_ELONGATION_RATE;
  const rate = moonRate(t) - sunRate(t);
  t += (angle - elongation(20, 10, t)) / rate;
  t += (angle - elongation(ALL_TERMS, 60, t)) / rate;
  return clockMoment(t);
}

/** Terms are numbered from the March equinox of 1999. */
export const termMoment = memoize((term) => solarLongitudeTime(term * TERM_ANGLE));

/** New moons are numbered from that of January 6, 2000. */
export const newMoonMoment = memoize((lunation) => moonPhaseTime(lunation * TURN));
