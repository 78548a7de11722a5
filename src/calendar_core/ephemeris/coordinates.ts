import { evaluatePolynomial, mod } from '../core/numbers';
import { ARCSECONDS_PER_RADIAN, type Nutation } from '../core/series';
import { nutationTerms } from '../data/nutation.generated';

// `t` is in Julian centuries of terrestrial time since J2000.0, days count from J2000.0, angles are
// in radians.

export const TURN = 2 * Math.PI;
export const DAYS_PER_CENTURY = 36525;
export const J2000 = 2451545;
export const AU_KM = 149597870.691;
export const LIGHT_SPEED_AU_PER_CENTURY = 6324107.708807093;
/** The light time for 1 AU in Julian centuries. */
export const LIGHT_CENTURIES_PER_AU = 1.5812507408869359e-7;

/** Longitude and latitude on the ecliptic, or right ascension and declination. */
export interface SphericalPosition {
  readonly longitude: number;
  readonly latitude: number;
  readonly distance: number;
}

export interface RectangularPosition {
  readonly x: number;
  readonly y: number;
  readonly z: number;
}

export const normalizeRadians = (angle: number) => mod(angle, TURN);
export const fractionOfDay = (days: number) => mod(days, 1);

/** Normalizes to (-π, π]. */
export function wrapRadians(angle: number) {
  const normal = normalizeRadians(angle);
  return normal > Math.PI ? normal - TURN : normal;
}

export function sphericalToRectangular({
  longitude,
  latitude,
  distance,
}: SphericalPosition): RectangularPosition {
  const flat = distance * Math.cos(latitude);
  return {
    x: flat * Math.cos(longitude),
    y: flat * Math.sin(longitude),
    z: distance * Math.sin(latitude),
  };
}

export function rectangularToSpherical({ x, y, z }: RectangularPosition): SphericalPosition {
  const distance = Math.sqrt(x * x + y * y + z * z);
  return {
    longitude: normalizeRadians(Math.atan2(y, x)),
    latitude: Math.asin(z / distance),
    distance,
  };
}

/** Returns `target` as seen from `observer`, both given from the same center. */
export function seenFrom(
  target: SphericalPosition,
  observer: SphericalPosition,
): SphericalPosition {
  const a = sphericalToRectangular(target);
  const b = sphericalToRectangular(observer);
  return rectangularToSpherical({ x: a.x - b.x, y: a.y - b.y, z: a.z - b.z });
}

/**
 * Rotates about the axis through the equinox: +obliquity converts ecliptic to equatorial positions,
 * -obliquity back.
 */
export function rotateAboutEquinox(place: SphericalPosition, angle: number): SphericalPosition {
  const { longitude, latitude, distance } = place;
  const sine = Math.sin(angle);
  const cosine = Math.cos(angle);
  const sineLongitude = Math.sin(longitude);
  return {
    longitude: normalizeRadians(
      Math.atan2(sineLongitude * cosine - Math.tan(latitude) * sine, Math.cos(longitude)),
    ),
    latitude: Math.asin(cosine * Math.sin(latitude) + sine * Math.cos(latitude) * sineLongitude),
    distance,
  };
}

/** Precession model P03: polynomials of `t` in arcseconds. */
const P03_ANGLES = {
  fi: [0, 5038.481507, -1.0790069, -0.00114045, 0.000132851, -9.51e-8],
  w: [84381.406, -0.025754, 0.0512623, -0.00772503, -4.67e-7, 3.337e-7],
  P: [0, 4.199094, 0.1939873, -0.00022466, -9.12e-7, 1.2e-8],
  Q: [0, -46.811015, 0.0510283, 0.00052413, -6.46e-7, -1.72e-8],
  E: [84381.406, -46.836769, -0.0001831, 0.0020034, -5.76e-7, -4.34e-8],
  x: [0, 10.556403, -2.3814292, -0.00121197, 0.000170663, -5.6e-8],
  pi: [0, 46.998973, -0.0334926, -0.00012559, 1.13e-7, -2.2e-9],
  II: [629546.7936, -867.95758, 0.157992, -0.0005371, -0.00004797, 7.2e-8],
  p: [0, 5028.796195, 1.1054348, 0.00007964, -0.000023857, 3.83e-8],
  th: [0, 2004.191903, -0.4294934, -0.04182264, -0.000007089, -1.274e-7],
  Z: [2.650545, 2306.083227, 0.2988499, 0.01801828, -0.000005971, -3.173e-7],
  z: [-2.650545, 2306.077181, 1.0927348, 0.01826837, -0.000028596, -2.904e-7],
};

function p03Angle(name: string, t: number): number {
  const row = Object.hasOwn(P03_ANGLES, name) && P03_ANGLES[name as keyof typeof P03_ANGLES];
  if (!row) throw new RangeError(`angleName: Unsupported P03 precession angle (${name})`);
  return evaluatePolynomial(row, t) / ARCSECONDS_PER_RADIAN;
}

export const meanObliquity = (t: number) => p03Angle('E', t);

/** Converts from the mean equator and equinox of J2000 to those of date. */
export function precessEquatorialToDate(place: SphericalPosition, t: number): SphericalPosition {
  const toNode = p03Angle('Z', t);
  const fromNode = p03Angle('z', t);
  const tilt = p03Angle('th', t);
  const angle = place.longitude + toNode;
  const along = Math.cos(place.latitude) * Math.cos(angle);
  const height = Math.sin(place.latitude);
  const a = Math.cos(place.latitude) * Math.sin(angle);
  const b = Math.cos(tilt) * along - Math.sin(tilt) * height;
  const c = Math.sin(tilt) * along + Math.cos(tilt) * height;
  return {
    longitude: normalizeRadians(Math.atan2(a, b) + fromNode),
    latitude: Math.asin(c),
    distance: place.distance,
  };
}

const addLongitude = (place: SphericalPosition, by: number) => ({
  ...place,
  longitude: normalizeRadians(place.longitude + by),
});

/** Converts from the ecliptic and equinox of J2000 to those of date. */
export function precessEclipticToDate(place: SphericalPosition, t: number): SphericalPosition {
  const equatorial = rotateAboutEquinox(addLongitude(place, p03Angle('fi', t)), p03Angle('w', t));
  return rotateAboutEquinox(addLongitude(equatorial, -p03Angle('x', t)), -meanObliquity(t));
}

export function precessEclipticToJ2000(place: SphericalPosition, t: number): SphericalPosition {
  const equatorial = rotateAboutEquinox(place, meanObliquity(t));
  const ecliptic = rotateAboutEquinox(
    addLongitude(equatorial, p03Angle('x', t)),
    -p03Angle('w', t),
  );
  return addLongitude(ecliptic, -p03Angle('fi', t));
}

export function validateCoordinateSystem(coordinateSystem: number) {
  if (coordinateSystem === 0 || coordinateSystem === 1) return;
  throw new RangeError(
    `coordinateSystem: Expected 0 (equatorial) or 1 (ecliptic) (${coordinateSystem})`,
  );
}

/** Returns the zero point of J2000 in the system of date. */
export function precessedOrigin(coordinateSystem: number, t: number): SphericalPosition {
  validateCoordinateSystem(coordinateSystem);
  const origin = { longitude: 0, latitude: 0, distance: 0 };
  return coordinateSystem === 0
    ? precessEquatorialToDate(origin, t)
    : precessEclipticToDate(origin, t);
}

/** Accurate to a milliarcsecond (model IAU 2000B), for the stars. */
export function nutationLong(t: number): Nutation {
  const polynomial = (c0: number, c1: number, c2: number, c3: number, c4: number) =>
    (c0 + t * (c1 + t * (c2 + t * (c3 + t * c4)))) / ARCSECONDS_PER_RADIAN;
  const l = polynomial(485868.249036, 1717915923.2178, 31.8792, 0.051635, -0.0002447);
  const sun = polynomial(1287104.79305, 129596581.0481, -0.5532, -0.000136, -0.00001149);
  const f = polynomial(335779.526232, 1739527262.8478, -12.7512, -0.001037, 0.00000417);
  const d = polynomial(1072260.70369, 1602961601.209, -6.3706, 0.006593, -0.00003169);
  const node = polynomial(450160.398036, -6962890.5431, 7.4722, 0.007702, -0.00005939);
  const rows = nutationTerms;
  let longitude = 0;
  let obliquity = 0;
  for (let i = 0; i < rows.length; i += 11) {
    const phase =
      rows[i] * l + rows[i + 1] * sun + rows[i + 2] * f + rows[i + 3] * d + rows[i + 4] * node;
    const sine = Math.sin(phase);
    const cosine = Math.cos(phase);
    longitude += (rows[i + 5] + rows[i + 6] * t) * sine + rows[i + 7] * cosine;
    obliquity += (rows[i + 8] + rows[i + 9] * t) * cosine + rows[i + 10] * sine;
  }
  const unit = 1e7 * ARCSECONDS_PER_RADIAN;
  return { longitude: longitude / unit, obliquity: obliquity / unit };
}

/** Converts from the mean to the true equator of date. */
export function applyNutationEquatorial(
  place: SphericalPosition,
  nutation: Nutation,
  obliquity: number,
): SphericalPosition {
  const { longitude: ra, latitude: dec, distance } = place;
  const sine = Math.sin(obliquity);
  const cosine = Math.cos(obliquity);
  const inRa =
    (cosine + sine * Math.sin(ra) * Math.tan(dec)) * nutation.longitude -
    Math.cos(ra) * Math.tan(dec) * nutation.obliquity;
  const inDec = sine * Math.cos(ra) * nutation.longitude + Math.sin(ra) * nutation.obliquity;
  return { longitude: normalizeRadians(ra + inRa), latitude: dec + inDec, distance };
}

/** `deltaT` and `utDays` are in days. */
export function meanSiderealTime(deltaT: number, utDays: number) {
  const t = (utDays + deltaT) / DAYS_PER_CENTURY;
  const rotation = 0.779057273264 + 1.0027378119113546 * utDays;
  const precession =
    0.014506 + t * (4612.15739966 + t * (1.39667721 + t * (-0.00009344 + t * 0.00001882)));
  return normalizeRadians(TURN * rotation + precession / ARCSECONDS_PER_RADIAN);
}
