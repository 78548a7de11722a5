import { normalizeDegrees, toDegrees, toRadians } from '../core/numbers';
import { nutationShort } from '../core/series';
import { yearCorrectionDays } from './chart_delta_t';
import {
  AU_KM,
  DAYS_PER_CENTURY,
  meanObliquity,
  meanSiderealTime,
  normalizeRadians,
  rectangularToSpherical,
  rotateAboutEquinox,
  type SphericalPosition,
  sphericalToRectangular,
  validateCoordinateSystem,
  wrapRadians,
} from './coordinates';
import { lunarPointPosition, type TruePointFlags } from './lunar_points';
import { planetApparent } from './planets';
import { moonApparent, sunApparent } from './sun_moon_places';

/**
 * Bodies are numbered: 1 to 8 are the planets from Mercury to Pluto without the Earth, 9 and 10 Sun
 * and Moon, 11 to 15 the points of `lunar_points.ts`.
 */
export const SUN = 9;
export const MOON = 10;

/** In degrees. The azimuth is measured from north through east. */
export interface BodyPlace {
  readonly longitude: number;
  readonly latitude: number;
  readonly rightAscension: number;
  readonly declination: number;
  readonly azimuth: number;
}

/** In degrees: the point that rises in the east, and the point that culminates on the meridian. */
export interface AscendantMidheaven {
  readonly ascendant: number;
  readonly midheaven: number;
}

const EQUATOR_RADIUS_KM = 6378.1366;
const POLAR_RATIO = 0.99664719;

export function eclipticPositionOfBody(
  body: number,
  flags: TruePointFlags,
  ttDays: number,
): SphericalPosition {
  if (!Number.isInteger(body) || body < 1 || body > 15) {
    throw new RangeError(`bodyIndex: Unsupported body index for fangwei/fwjiao (${body})`);
  }
  if (body === SUN) return sunApparent(1, ttDays);
  if (body === MOON) return moonApparent(1, ttDays);
  return body < SUN ? planetApparent(body, 1, ttDays) : lunarPointPosition(body, flags, ttDays);
}

/** Includes the azimuth at a latitude and longitude in degrees. */
export function toBodyPlace(
  ecliptic: SphericalPosition,
  ttDays: number,
  latitude: number,
  longitude: number,
): BodyPlace {
  const t = ttDays / DAYS_PER_CENTURY;
  const nutation = nutationShort(t);
  const obliquity = meanObliquity(t) + nutation.obliquity;
  const equatorial = rotateAboutEquinox(ecliptic, obliquity);
  const siderealTime =
    siderealTimeAtTt(ttDays) + nutation.longitude * Math.cos(obliquity) + toRadians(longitude);
  const seen = topocentric(equatorial, wrapRadians(siderealTime - equatorial.longitude), latitude);
  const onHorizon = rotateAboutEquinox(
    { ...seen, longitude: seen.longitude + Math.PI / 2 - siderealTime },
    Math.PI / 2 - toRadians(latitude),
  );
  return {
    longitude: toDegrees(ecliptic.longitude),
    latitude: toDegrees(ecliptic.latitude),
    rightAscension: toDegrees(equatorial.longitude),
    declination: toDegrees(equatorial.latitude),
    azimuth: toDegrees(normalizeRadians(Math.PI / 2 - onHorizon.longitude + Math.PI)),
  };
}

export function bodyPlaceAt(
  body: number,
  flags: TruePointFlags,
  ttDays: number,
  latitude: number,
  longitude: number,
): BodyPlace {
  return toBodyPlace(eclipticPositionOfBody(body, flags, ttDays), ttDays, latitude, longitude);
}

function siderealTimeAtTt(ttDays: number) {
  const deltaT = yearCorrectionDays(ttDays);
  return meanSiderealTime(deltaT, ttDays - deltaT);
}

/**
 * Returns a position as seen from the Earth's surface. Distances below 500 are in AU, others in km.
 */
function topocentric(
  place: SphericalPosition,
  hourAngle: number,
  latitude: number,
): SphericalPosition {
  const scale = place.distance < 500 ? AU_KM : 1;
  const u = Math.atan(POLAR_RATIO * Math.tan(toRadians(latitude)));
  const equatorial = EQUATOR_RADIUS_KM * Math.cos(u);
  const body = sphericalToRectangular({ ...place, distance: place.distance * scale });
  const siderealTime = place.longitude + hourAngle;
  const seen = rectangularToSpherical({
    x: body.x - equatorial * Math.cos(siderealTime),
    y: body.y - equatorial * Math.sin(siderealTime),
    z: body.z - EQUATOR_RADIUS_KM * POLAR_RATIO * Math.sin(u),
  });
  return { ...seen, distance: seen.distance / scale };
}

export function ascendantMidheavenOf(
  coordinateSystem: number,
  ttDays: number,
  latitude: number,
  longitude: number,
): AscendantMidheaven {
  validateCoordinateSystem(coordinateSystem);
  const t = ttDays / DAYS_PER_CENTURY;
  const obliquity = meanObliquity(t);
  const siderealTime = normalizeRadians(
    siderealTimeAtTt(ttDays) +
      nutationShort(t).longitude * Math.cos(obliquity) +
      toRadians(longitude),
  );
  const culminating = toDegrees(siderealTime);
  const rising = normalizeDegrees(culminating + 90);
  if (coordinateSystem === 0) return { ascendant: rising, midheaven: culminating };

  const crossing = toDegrees(
    Math.atan(
      -Math.cos(siderealTime) /
        (Math.sin(obliquity) * Math.tan(toRadians(latitude)) +
          Math.cos(obliquity) * Math.sin(siderealTime)),
    ),
  );
  // The ecliptic crosses the horizon in two opposite points; the rising one is less than 90° from
  // the equator's.
  const isRising = Math.abs(normalizeDegrees(crossing - rising + 180) - 180) <= 90;
  const onEcliptic = rotateAboutEquinox(
    { longitude: siderealTime, latitude: 0, distance: 0 },
    obliquity,
  );
  return {
    ascendant: normalizeDegrees(isRising ? crossing : crossing + 180),
    midheaven: normalizeDegrees(toDegrees(onEcliptic.longitude)),
  };
}
