import type { LocalDateTime } from './local_date_time';
import { evaluatePolynomial, toRadians } from './numbers';

const HALF_DAY_SECONDS = 43200;
const CHINA_OFFSET_MINUTES = 480;

/** Arcseconds, by powers of ten thousand Julian years. */
const OBLIQUITY = [
  84381.448, -4680.93, -1.55, 1999.25, -51.38, -249.67, -39.05, 7.12, 27.87, 5.79, 2.45,
];

/**
 * Returns the apparent solar time at a longitude (degrees, east positive). The result preserves the
 * clock time.
 */
export function trueSolarTime(time: LocalDateTime, longitude: number) {
  const clock = time.clockTime;
  return clock
    .plusSeconds(HALF_DAY_SECONDS - Math.floor(solarNoonMinutes(clock, longitude) * 60))
    .asSolarTimeAt(clock);
}

/** The clock time of solar noon on a day, in minutes after 00:00. */
function solarNoonMinutes(time: LocalDateTime, longitude: number) {
  const midnight = time.date.julianDay - CHINA_OFFSET_MINUTES / 1440;
  const meanNoon = 720 - 4 * longitude;
  const firstGuess = equationOfTime(midnight - longitude / 360);
  return (
    meanNoon + CHINA_OFFSET_MINUTES - equationOfTime(midnight + (meanNoon - firstGuess) / 1440)
  );
}

/** Apparent minus mean solar time in minutes, at a Julian day of universal time. */
function equationOfTime(julianDay: number) {
  const t = (julianDay - 2451545) / 36525;
  const meanLongitude = toRadians(evaluatePolynomial([280.46646, 36000.76983, 0.0003032], t));
  const anomaly = toRadians(evaluatePolynomial([357.52911, 35999.05029, -0.0001537], t));
  const e = evaluatePolynomial([0.016708634, -0.000042037, -0.0000001267], t);
  const node = toRadians(125.04 - 1934.136 * t);
  const obliquity = toRadians(
    evaluatePolynomial(OBLIQUITY, t / 100) / 3600 + 0.00256 * Math.cos(node),
  );
  const y = Math.tan(obliquity / 2) ** 2;
  const radians =
    y * Math.sin(2 * meanLongitude) -
    2 * e * Math.sin(anomaly) +
    4 * e * y * Math.sin(anomaly) * Math.cos(2 * meanLongitude) -
    0.5 * y * y * Math.sin(4 * meanLongitude) -
    1.25 * e * e * Math.sin(2 * anomaly);
  return (radians * 720) / Math.PI;
}
