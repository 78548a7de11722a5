import { ALL_TERMS, earthSeries, moonSeries, nutationShort } from '../core/series';
import {
  AU_KM,
  DAYS_PER_CENTURY,
  LIGHT_CENTURIES_PER_AU,
  meanObliquity,
  normalizeRadians,
  rotateAboutEquinox,
  type SphericalPosition,
} from './coordinates';

/** The number of terms to sum in each series; all if omitted. */
export interface TermCounts {
  longitude?: number;
  latitude?: number;
  distance?: number;
}

/** For the ecliptic and equinox of date; `t` is in Julian centuries of terrestrial time. */
export function earthHeliocentric(t: number, terms: TermCounts = {}): SphericalPosition {
  return {
    longitude: normalizeRadians(earthSeries(0, terms.longitude ?? ALL_TERMS, t / 10)),
    latitude: earthSeries(1, terms.latitude ?? ALL_TERMS, t / 10),
    distance: earthSeries(2, terms.distance ?? ALL_TERMS, t / 10),
  };
}

/** The distance is in km. */
export function moonGeocentric(t: number, terms: TermCounts = {}): SphericalPosition {
  return {
    longitude: normalizeRadians(moonSeries(0, terms.longitude ?? ALL_TERMS, t)),
    latitude: moonSeries(1, terms.latitude ?? ALL_TERMS, t),
    distance: moonSeries(2, terms.distance ?? ALL_TERMS, t),
  };
}

/**
 * Applies the nutation. `flag` 1 returns ecliptic coordinates, 0 right ascension and declination.
 */
export function applyNutation(
  flag: number,
  place: SphericalPosition,
  t: number,
): SphericalPosition {
  const nutation = nutationShort(t);
  const ecliptic = { ...place, longitude: normalizeRadians(place.longitude + nutation.longitude) };
  return flag === 1
    ? ecliptic
    : rotateAboutEquinox(ecliptic, meanObliquity(t) + nutation.obliquity);
}

/** Returns the apparent position of the sun, `ttDays` days of Terrestrial Time after J2000. */
export function sunApparent(flag: number, ttDays: number): SphericalPosition {
  const t = ttDays / DAYS_PER_CENTURY;
  const lightTime = earthSeries(2, LIGHT_TIME_TERMS, t / 10) * LIGHT_CENTURIES_PER_AU;
  const { longitude, latitude, distance } = earthHeliocentric(t - lightTime);
  return applyNutation(flag, { longitude: longitude + Math.PI, latitude: -latitude, distance }, t);
}

export function moonApparent(flag: number, ttDays: number): SphericalPosition {
  const t = ttDays / DAYS_PER_CENTURY;
  const lightTime = (moonSeries(2, LIGHT_TIME_TERMS, t) * LIGHT_CENTURIES_PER_AU) / AU_KM;
  return applyNutation(flag, moonGeocentric(t - lightTime), t);
}

/** The light time needs only a rough distance: with 10 terms positions are accurate to 0.001″. */
const LIGHT_TIME_TERMS = 10;
