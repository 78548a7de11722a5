import { normalizeDegrees, toDegrees, toRadians } from '../core/numbers';
import { DAYS_PER_CENTURY, meanObliquity, nutationLong, rotateAboutEquinox } from './coordinates';
import { ALTERNATIVE_MANSION_STARS, apparentStarPositions, MANSION_STARS } from './mansion_stars';

/** Apparent position of date in degrees. */
export interface StarPlace {
  readonly rightAscension: number;
  readonly declination: number;
  readonly longitude: number;
  readonly latitude: number;
}

export interface MansionPlacement {
  /** The starts of the 28 mansions in degrees, from 壁 to 室. */
  readonly boundaries: readonly number[];
  /**
   * The start of the first of the twelve palaces in chart systems that fix them among the stars,
   * otherwise 0.
   */
  readonly zeroPoint: number;
}

/** Indexes of 虚 危 觜 参 in the list of mansions. */
const XU = 25;
const WEI = 26;
const ZI = 6;
const SHEN = 7;
/** Chart systems that align the palaces with 虚. */
const MIDDLE_OF_XU = 8;
const SIXTH_DEGREE_OF_XU = 6;
/** Both place 虚 in the middle of the palace 子, the eleventh. */
const MIDDLE_OF_ZI = 315;
/** Traditional degrees, of which the sun passes one a day: a circle has 365.25. */
const SIX_OLD_DEGREES = (6 * 360) / 365.25;

/** The stars at which the mansions begin. */
export function mansionStarPlaces(ttDays: number): StarPlace[] {
  const t = ttDays / DAYS_PER_CENTURY;
  const obliquity = meanObliquity(t);
  return apparentStarPositions(MANSION_STARS, t, obliquity, nutationLong(t)).map((place) => {
    const ecliptic = rotateAboutEquinox(place, -obliquity);
    return {
      rightAscension: normalizeDegrees(toDegrees(place.longitude)),
      declination: toDegrees(place.latitude),
      longitude: normalizeDegrees(toDegrees(ecliptic.longitude)),
      latitude: toDegrees(ecliptic.latitude),
    };
  });
}

export function mansionPlacementOf(
  coordinateSystem: number,
  chartSystem: number,
  ttDays: number,
): MansionPlacement {
  const t = ttDays / DAYS_PER_CENTURY;
  const obliquity = meanObliquity(t);
  const alternative = coordinateSystem === 1 && chartSystem === SIXTH_DEGREE_OF_XU;
  const stars = alternative ? ALTERNATIVE_MANSION_STARS : MANSION_STARS;
  const starts = apparentStarPositions(stars, t, obliquity, nutationLong(t)).map((place) =>
    toDegrees(
      coordinateSystem === 1 && !alternative
        ? rotateAboutEquinox(place, -obliquity).longitude
        : place.longitude,
    ),
  );
  let zeroPoint = 0;
  if (chartSystem === MIDDLE_OF_XU) {
    zeroPoint = starts[XU] + (starts[WEI] - starts[XU]) / 2 - MIDDLE_OF_ZI;
  } else if (chartSystem === SIXTH_DEGREE_OF_XU) {
    if (starts[ZI] > starts[SHEN]) [starts[ZI], starts[SHEN]] = [starts[SHEN], starts[ZI]];
    zeroPoint = starts[XU] + SIX_OLD_DEGREES - MIDDLE_OF_ZI;
  }
  const boundaries = alternative ? scaleToPalaces(starts, zeroPoint, obliquity) : starts;
  return { boundaries: boundaries.map(normalizeDegrees), zeroPoint: normalizeDegrees(zeroPoint) };
}

/** Interpolates right ascensions between cusps 30° apart, in proportion to ecliptic longitudes. */
function scaleToPalaces(starts: readonly number[], zeroPoint: number, obliquity: number): number[] {
  const cusps = Array.from({ length: 12 }, (_, j) => zeroPoint + 30 * j);
  const cuspLongitudes = cusps.map((cusp) => eclipticOfRightAscension(cusp, obliquity));
  const first = cuspLongitudes[0];
  const last = cuspLongitudes[11];
  const lastWidth = first + 360 - last;
  return starts.map((start) => {
    const longitude = eclipticOfRightAscension(start, obliquity);
    if (longitude < first) return (longitude * 30) / lastWidth;
    const next = cuspLongitudes.findIndex((cusp) => longitude < cusp);
    if (next < 0) {
      return longitude > last ? cusps[11] + ((longitude - last) * 30) / lastWidth : start;
    }
    const before = cuspLongitudes[next - 1];
    return cusps[next - 1] + ((longitude - before) * 30) / (cuspLongitudes[next] - before);
  });
}

/** Returns the ecliptic longitude of the point with a right ascension, both in degrees. */
function eclipticOfRightAscension(degrees: number, obliquity: number): number {
  const tangent = Math.tan(toRadians(degrees));
  const cosine = Math.cos(obliquity);
  return degrees + toDegrees(Math.atan(((1 - cosine) * tangent) / (cosine + tangent * tangent)));
}
