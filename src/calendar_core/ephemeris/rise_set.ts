import { toRadians } from '../core/numbers';
import { ARCSECONDS_PER_RADIAN, earthSeries } from '../core/series';
import { yearCorrectionDays } from './chart_delta_t';
import {
  DAYS_PER_CENTURY,
  fractionOfDay,
  meanObliquity,
  meanSiderealTime,
  normalizeRadians,
  rotateAboutEquinox,
  TURN,
  wrapRadians,
} from './coordinates';
import { dateTimeText } from './date_time_text';
import { moonGeocentric } from './sun_moon_places';

/** Sunrise, sunset, moonrise and moonset as texts. */
export interface RiseSetTexts {
  /** In apparent solar time. */
  readonly apparent: readonly string[];
  /** In clock time of China. */
  readonly clock: readonly string[];
  /** Whether the sun doesn't set on that day. */
  readonly hasMidnightSun: boolean;
}

interface Observer {
  /** Radians. */
  longitude: number;
  latitude: number;
  /** Days. */
  deltaT: number;
  obliquity: number;
}

/** Days of universal time since J2000.0. */
interface RiseSet {
  rise: number;
  set: number;
}

const SUN_ALTITUDE = -0.01454441043328608;
const ABERRATION = 9.938680462745487e-5;
const MOON_TURN = TURN * 0.966;
const CHINA_OFFSET_DAYS = 1 / 3;
/** A solar day can be half a minute shorter than 24 hours. */
const ALL_DAY = 0.9995;

/**
 * `clockDays` are counted from 2000-01-01 12:00 of the same clock; latitude and longitude are in
 * degrees.
 */
export function riseSetTexts(latitude: number, clockDays: number, longitude: number): RiseSetTexts {
  const noon = Math.floor(clockDays + 0.5) + longitude / 360;
  const observer = {
    longitude: toRadians(longitude),
    latitude: toRadians(latitude),
    deltaT: yearCorrectionDays(noon),
    obliquity: meanObliquity(noon / DAYS_PER_CENTURY),
  };
  const sun = sunRiseSet(observer, noon);
  const moon = moonRiseSet(observer, noon);
  const moments = [sun.rise, sun.set, moon.rise, moon.set];
  return {
    apparent: moments.map((moment) => apparentSolarTimeText(moment, observer.longitude)),
    clock: moments.map((moment) => dateTimeText(moment + CHINA_OFFSET_DAYS)),
    hasMidnightSun: sun.set - sun.rise > ALL_DAY,
  };
}

function apparentSolarTimeText(days: number, longitude: number) {
  return dateTimeText(days + equationOfTimeDays(days / DAYS_PER_CENTURY) + longitude / TURN);
}

/** Apparent minus mean solar time. */
function equationOfTimeDays(t: number) {
  const meanLongitude = (1753470142 + t * (628331965331.8 + t * 5296.74)) / 1e9 + Math.PI;
  const obliquity = (84381.4088 - 46.836051 * t) / ARCSECONDS_PER_RADIAN;
  const { longitude } = rotateAboutEquinox(
    { longitude: sunLongitude(t), latitude: 0, distance: 1 },
    obliquity,
  );
  return wrapRadians(meanLongitude - longitude) / TURN;
}

const sunLongitude = (t: number) => normalizeRadians(earthSeries(0, 5, t / 10) + Math.PI);

function sunRiseSet(observer: Observer, noon: number): RiseSet {
  const start = noon - fractionOfDay(noon + observer.longitude / TURN);
  return approach(start, TURN, (days) => {
    const t = (days + observer.deltaT) / DAYS_PER_CENTURY;
    const place = { longitude: sunLongitude(t) - ABERRATION, latitude: 0, distance: 1 };
    const sun = rotateAboutEquinox(place, observer.obliquity);
    return hourAngles(observer, days, sun.longitude, sun.latitude, SUN_ALTITUDE);
  });
}

function moonRiseSet(observer: Observer, noon: number): RiseSet {
  const start =
    noon -
    fractionOfDay(
      0.966136808032357 * noon + 0.1726222 - 0.0366 * observer.deltaT + observer.longitude / TURN,
    );
  return approach(start, MOON_TURN, (days) => {
    const t = (days + observer.deltaT) / DAYS_PER_CENTURY;
    const place = moonGeocentric(t, { longitude: 40, latitude: 30, distance: 8 });
    const moon = rotateAboutEquinox(place, observer.obliquity);
    const altitude = 4640.0943765 / moon.distance - 0.009890199094634533;
    return hourAngles(observer, days, moon.longitude, moon.latitude, altitude);
  });
}

interface HourAngles {
  /** The hour angle of the body at the given time. */
  now: number;
  /** The hour angle at which the body sets; it rises at the negated one. */
  setting: number;
}

/**
 * Estimates rise and set from a time near the transit and refines each once. `turn` is the hour
 * angle per day.
 */
function approach(start: number, turn: number, at: (days: number) => HourAngles): RiseSet {
  const { now, setting } = at(start);
  const refine = (days: number, sign: number) => {
    const angles = at(days);
    return days + wrapRadians(sign * angles.setting - angles.now) / turn;
  };
  return {
    rise: refine(start + (-setting - now) / turn, -1),
    set: refine(start + (setting - now) / turn, 1),
  };
}

function hourAngles(
  observer: Observer,
  days: number,
  rightAscension: number,
  declination: number,
  altitude: number,
): HourAngles {
  const siderealTime = meanSiderealTime(observer.deltaT, days) + observer.longitude;
  const { latitude } = observer;
  const cosine =
    (Math.sin(altitude) - Math.sin(latitude) * Math.sin(declination)) /
    (Math.cos(latitude) * Math.cos(declination));
  return {
    now: wrapRadians(siderealTime - rightAscension),
    // Half a day from the transit if the body never sets, the transit itself if it never rises.
    setting: Math.acos(Math.max(-1, Math.min(1, cosine))),
  };
}
