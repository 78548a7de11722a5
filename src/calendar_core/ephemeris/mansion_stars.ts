import { toRadians } from '../core/numbers';
import { ARCSECONDS_PER_RADIAN, type Nutation } from '../core/series';
import { earthVelocityTerms } from '../data/earth_velocity.generated';
import {
  applyNutationEquatorial,
  LIGHT_SPEED_AU_PER_CENTURY,
  normalizeRadians,
  precessEclipticToJ2000,
  precessEquatorialToDate,
  type RectangularPosition,
  rotateAboutEquinox,
  type SphericalPosition,
  sphericalToRectangular,
} from './coordinates';
import { earthHeliocentric } from './sun_moon_places';

export interface MansionStar {
  readonly key: string;
  /** J2000, radians. */
  readonly rightAscension: number;
  readonly declination: number;
  /** Proper motion in radians per century. */
  readonly rightAscensionMotion: number;
  readonly declinationMotion: number;
}

/**
 * Key, right ascension (h m s), declination (° ′ ″), proper motion in both (milliarcseconds per
 * year), from 壁 to 室.
 */
export const MANSION_STARS: readonly MansionStar[] = [
  'bi 0 13 14.15003 15 11 1.018 1.98 -9.28',
  'kui 0 57 12.42782 23 25 3.9358 -43.72 -46.06',
  'lou 1 54 38.34937 20 48 29.8794 98.74 -110.41',
  'wei3 2 43 27.11185 27 42 25.7233 2.06 -10.37',
  'mao 3 44 52.52356 24 6 48.4142 21.55 -44.92',
  'bi3 4 28 36.93323 19 10 49.8757 106.19 -37.84',
  'zi 5 35 8.27781 9 56 2.9869 -0.34 -2.94',
  'shen 5 40 45.5248 -1 56 33.2827 3.19 2.03',
  'jing 6 22 57.59125 22 30 49.8606 56.39 -110.03',
  'gui 8 31 35.72962 18 5 39.916 -60.85 -56.14',
  'liu 8 37 39.40742 5 42 13.6749 -70.19 -7.9',
  'xing 9 27 35.25169 -8 39 31.2591 -15.23 34.37',
  'zhang 9 51 28.68244 -14 50 47.5798 18.88 -21.85',
  'yi 10 59 46.74887 -18 17 56.7503 -462.26 129.49',
  'zhen 12 15 48.46784 -17 32 31.1409 -158.61 21.86',
  'jiao 13 25 11.60455 -11 9 11.5793 -42.35 -30.67',
  'kang 14 12 53.74109 -10 16 26.5579 7.25 139.88',
  'di 14 50 52.77724 -16 2 29.797 -105.68 -68.4',
  'fang 15 58 51.12066 -26 6 50.5538 -11.42 -26.83',
  'xin 16 21 11.32257 -25 35 33.909 -10.6 -16.28',
  'wei1 16 51 52.23895 -38 2 50.3764 -10.58 -22.06',
  'ji 18 5 48.52457 -30 25 25.1406 -53.92 -180.9',
  'dou 18 45 39.35297 -26 59 26.8051 50.61 1.22',
  'niu 20 21 0.64616 -14 46 53.0436 44.92 7.38',
  'nv 20 47 40.53251 -9 29 44.4835 33.98 -34.77',
  'xu 21 31 33.52071 -5 34 16.1602 18.77 -8.21',
  'wei2 22 5 47.03593 -0 19 11.4568 18.25 -9.39',
  'shi 23 4 45.61693 15 12 19.3231 61.1 -42.56',
].map(readStar);

const OTHER_STARS = [
  'kui 0 47 20.39021 24 16 2.5563 -101.17 -81.77',
  'zi 5 34 49.23788 9 29 22.5076 0.27 -2.26',
  'shen 5 32 0.39972 -0 17 56.7364 0.64 -0.69',
].map(readStar);

/** The mansion stars with the older choice for 奎, 觜 and 参. */
export const ALTERNATIVE_MANSION_STARS: readonly MansionStar[] = MANSION_STARS.map(
  (star) => OTHER_STARS.find(({ key }) => key === star.key) ?? star,
);

function readStar(row: string): MansionStar {
  const [key, ...texts] = row.split(' ');
  const [hours, minutes, seconds, degrees, arcminutes, arcseconds, inRa, inDec] = texts.map(Number);
  const declination = Math.abs(degrees) + arcminutes / 60 + arcseconds / 3600;
  return {
    key,
    rightAscension: toRadians((hours + minutes / 60 + seconds / 3600) * 15),
    declination: toRadians(texts[3].startsWith('-') ? -declination : declination),
    rightAscensionMotion: inRa / 10 / ARCSECONDS_PER_RADIAN,
    declinationMotion: inDec / 10 / ARCSECONDS_PER_RADIAN,
  };
}

/** In AU per century, for the equator of J2000. The last three terms grow with time. */
function earthVelocity(t: number): RectangularPosition {
  const angles = [
    3.1761467 + 1021.3285546 * t,
    1.7534703 + 628.3075849 * t,
    6.2034809 + 334.0612431 * t,
    0.5995465 + 52.9690965 * t,
    0.8740168 + 21.3299095 * t,
    5.4812939 + 7.4781599 * t,
    5.3118863 + 3.8133036 * t,
    3.8103444 + 8399.6847337 * t,
    5.1984667 + 7771.3771486 * t,
    2.3555559 + 8328.6914289 * t,
    1.6279052 + 8433.4661601 * t,
  ];
  let x = 0;
  let y = 0;
  let z = 0;
  earthVelocityTerms.forEach(([c1, i1, c2, i2, c3, i3, ...amplitudes], row) => {
    const angle = c1 * angles[i1] + c2 * angles[i2] + c3 * angles[i3];
    const factor = row < earthVelocityTerms.length - 3 ? 0.00036525 : 0.00036525 * t;
    const sine = Math.sin(angle) * factor;
    const cosine = Math.cos(angle) * factor;
    x += amplitudes[0] * sine + amplitudes[1] * cosine;
    y += amplitudes[2] * sine + amplitudes[3] * cosine;
    z += amplitudes[4] * sine + amplitudes[5] * cosine;
  });
  return { x, y, z };
}

const OBLIQUITY_OF_J2000 = 0.4090926006005829;

function sunEquatorialJ2000(t: number): SphericalPosition {
  const earth = earthHeliocentric(t, { longitude: 20, latitude: 20, distance: 20 });
  const sun = {
    ...earth,
    longitude: normalizeRadians(earth.longitude + Math.PI),
    latitude: -earth.latitude,
  };
  return rotateAboutEquinox(precessEclipticToJ2000(sun, t), OBLIQUITY_OF_J2000);
}

function applyLightDeflection(star: SphericalPosition, sun: SphericalPosition): SphericalPosition {
  const away = star.longitude - sun.longitude;
  const sine = Math.sin(star.latitude);
  const cosine = Math.cos(star.latitude);
  const sunSine = Math.sin(sun.latitude);
  const sunCosine = Math.cos(sun.latitude);
  const c = sine * sunSine + cosine * sunCosine * Math.cos(away);
  const k = ((1 / (1 - c) + c / 2) * 0.00407) / ARCSECONDS_PER_RADIAN;
  return {
    ...star,
    longitude: normalizeRadians(star.longitude + (k * sunCosine * Math.sin(away)) / cosine),
    latitude: star.latitude + k * (sine * sunCosine * Math.cos(away) - sunSine * cosine),
  };
}

/** Moves a star by a vector divided by `divisor`. */
function applyDisplacement(
  star: SphericalPosition,
  by: RectangularPosition,
  divisor: number,
): SphericalPosition {
  const sine = Math.sin(star.longitude);
  const cosine = Math.cos(star.longitude);
  const inRa = (by.y * cosine - by.x * sine) / Math.cos(star.latitude) / divisor;
  const inDec =
    (by.z * Math.cos(star.latitude) - (by.x * cosine + by.y * sine) * Math.sin(star.latitude)) /
    divisor;
  return {
    ...star,
    longitude: normalizeRadians(star.longitude + inRa),
    latitude: star.latitude + inDec,
  };
}

const STAR_DISTANCE_AU = 1e11;

/** Apparent right ascension and declination of date. */
export function apparentStarPositions(
  stars: readonly MansionStar[],
  t: number,
  obliquity: number,
  nutation: Nutation,
): SphericalPosition[] {
  const sun = sunEquatorialJ2000(t);
  const sunVector = sphericalToRectangular(sun);
  const velocity = earthVelocity(t);
  return stars.map((star) => {
    let place: SphericalPosition = {
      longitude: normalizeRadians(star.rightAscension + star.rightAscensionMotion * t),
      latitude: star.declination + star.declinationMotion * t,
      distance: STAR_DISTANCE_AU,
    };
    place = applyLightDeflection(place, sun);
    place = applyDisplacement(place, sunVector, STAR_DISTANCE_AU);
    place = applyDisplacement(place, velocity, LIGHT_SPEED_AU_PER_CENTURY);
    return applyNutationEquatorial(precessEquatorialToDate(place, t), nutation, obliquity);
  });
}
