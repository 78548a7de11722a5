import { mod, toDegrees, toRadians } from '../../calendar_core/core/numbers';
import type { QizhengChart } from './engine/chart';
import type { QizhengSettings } from './engine/settings';
import type { MomentSky } from './engine/sky';
import { BODIES, TERMS_FROM_EQUINOX } from './engine/tables';
import { buildAsterismGroups, type Point, type ProjectedGroup, projectSkyPoint } from './star_catalogue';

/** Degrees. */
interface PlanetMark {
  readonly name: string;
  readonly point: Point;
  readonly rightAscension: number;
  readonly declination: number;
}

interface SolarTermMark {
  readonly name: string;
  readonly point: Point;
  /** Radians. */
  readonly labelAngle: number;
}

export interface GridLine {
  readonly points: readonly Point[];
  readonly labels: readonly { readonly point: Point; readonly text: string }[];
}

interface Segment {
  readonly inner: Point;
  readonly outer: Point;
}

/** Degrees. */
interface SectorRing {
  readonly innerRadius: number;
  readonly layerRotation: number;
  readonly sectorLineRotation: number;
  readonly offset: number;
  readonly spokes: readonly Segment[];
  readonly ziSpoke: Segment;
}

/** The sky around the pole at the moment of a chart; the pole is the origin, the equator lies at radius 600. */
export interface SkyChartData {
  readonly mirror: boolean;
  readonly planets: readonly PlanetMark[];
  readonly solarTerms: readonly SolarTermMark[];
  readonly asterisms: readonly ProjectedGroup[];
  /** Horizon of the place of birth, where it is shown. */
  readonly gridLines: readonly GridLine[];
  readonly ring: SectorRing;
}

const INNER_RADIUS = 286.6666666666667;
const OUTER_RADIUS = 480;
const XU = 25;
/** Six old degrees, 365.25 to a turn. */
const SIX_OLD_DEGREES = 5.9137577002053385;

/** 星次, sign, branch and region of the twelve sectors. */
export const SKY_SECTORS = [
  ['玄枵', '宝瓶', '子', '青州 · 齐地'],
  ['星纪', '磨羯', '丑', '扬州 · 越地'],
  ['析木', '人马', '寅', '幽州 · 燕地'],
  ['大火', '天蝎', '卯', '豫州 · 宋地'],
  ['寿星', '天秤', '辰', '兖州 · 郑地'],
  ['鹑尾', '双女', '巳', '荆州 · 楚地'],
  ['鹑火', '狮子', '午', '三河 · 周地'],
  ['鹑首', '巨蟹', '未', '雍州 · 秦地'],
  ['实沈', '阴阳', '申', '益州 · 晋地'],
  ['大梁', '金牛', '酉', '冀州 · 赵地'],
  ['降娄', '白羊', '戌', '徐州 · 鲁地'],
  ['娵訾', '双鱼', '亥', '并州 · 卫地'],
] as const;

/** `latitude` is that of the place of birth, in degrees. */
export function buildSkyChartData({ settings, birth }: QizhengChart, latitude: number): SkyChartData {
  const { 0: showAsterisms, 1: showPlanets, 2: showMansions, 3: mirror } = settings.skyChartToggles;
  const showsHorizon = settings.skyChartStyle.startsWith('地平网格');
  return {
    mirror,
    planets: showPlanets ? planetMarks(birth, mirror, settings.luojiReversed) : [],
    solarTerms: solarTermMarks(toDegrees(birth.ephemeris.moment.meanObliquity), mirror),
    asterisms: buildAsterismGroups(mirror, { showAsterisms, showMansions }, birth.moment.julianDay),
    gridLines: showsHorizon ? horizonGrid(mirror, latitude) : [],
    ring: sectorRing(birth, showsHorizon ? southernAscension(settings, birth) : undefined, mirror),
  };
}

/** 计 and 罗 with 计南罗北. */
const EXCHANGED: Partial<Record<number, number>> = { 7: 8, 8: 7 };

/** The seven governors and the four remainders. */
function planetMarks({ ephemeris }: MomentSky, mirror: boolean, luojiReversed: boolean): PlanetMark[] {
  return [...ephemeris.bodyPlaces.slice(0, 7), ...ephemeris.remainderPlaces].map((place, index) => {
    const { rightAscension, declination } = place;
    const point = projectSkyPoint(mirror, declination, rightAscension);
    return { name: BODIES[luojiReversed ? (EXCHANGED[index] ?? index) : index], point, rightAscension, declination };
  });
}

/** The right ascension that stands in the south. */
function southernAscension({ coordinateSystem }: QizhengSettings, { ascendant, ephemeris }: MomentSky) {
  const culminating = toRadians(ascendant.second);
  const tilt = coordinateSystem === '黄道星距' ? Math.cos(ephemeris.moment.meanObliquity) : 1;
  return toDegrees(Math.atan2(Math.sin(culminating), Math.cos(culminating) * tilt));
}

function solarTermMarks(obliquity: number, mirror: boolean): SolarTermMark[] {
  const centre = ((mirror ? -1 : 1) * (obliquity + 90) * 600) / 360;
  return TERMS_FROM_EQUINOX.map((name, index) => {
    const longitude = toRadians(index * 15);
    const [sine, cosine] = [Math.sin(toRadians(obliquity)), Math.cos(toRadians(obliquity))];
    const rightAscension = toDegrees(Math.atan2(Math.sin(longitude) * cosine, Math.cos(longitude)));
    const point = projectSkyPoint(mirror, toDegrees(Math.asin(sine * Math.sin(longitude))), rightAscension);
    return { name, point, labelAngle: Math.atan2(point.y - centre, point.x) };
  });
}

function sectorRing({ ephemeris }: MomentSky, south: number | undefined, mirror: boolean): SectorRing {
  const sign = mirror ? -1 : 1;
  const angles = ephemeris.moment.mansionStars.map(({ rightAscension }) => rightAscension);
  const offset = mod(angles[XU] + SIX_OLD_DEGREES - 15, 30);
  const turn = south === undefined ? 0 : south + 45 - offset - (mirror ? 0 : 180);
  const at = (angle: number, radius: number): Point => ({
    x: Math.cos(toRadians(angle)) * radius,
    y: -Math.sin(toRadians(angle)) * radius * sign,
  });
  const spoke = (angle: number) => ({ inner: at(angle, INNER_RADIUS), outer: at(angle, OUTER_RADIUS) });
  return {
    innerRadius: INNER_RADIUS,
    layerRotation: (offset + 45 + turn) * sign,
    sectorLineRotation: (turn + 45) * sign,
    offset,
    spokes: angles.map(spoke),
    ziSpoke: spoke(angles[XU] + 6),
  };
}

/** Six circles through the zenith and nine of one altitude each. */
function horizonGrid(mirror: boolean, latitude: number): GridLine[] {
  const line = (places: readonly (readonly [altitude: number, azimuth: number])[], texts: [number, string][]) => {
    const points = places.map(([altitude, azimuth]) => horizonPoint(mirror, altitude, azimuth, latitude));
    return { points, labels: texts.map(([index, text]) => ({ point: points[index], text })) };
  };
  const vertical = Array.from({ length: 6 }, (_, index) => {
    const azimuth = index * 30;
    const places = Array.from({ length: 37 }, (_, step) => [step * 5, azimuth] as const);
    const texts: [number, string][] = [
      [0, index === 0 ? '北' : String(azimuth)],
      [36, String((azimuth + 180) % 360)],
    ];
    return line(places, index === 3 ? [...texts, [0, '东'], [36, '西']] : texts);
  });
  const level = Array.from({ length: 9 }, (_, index) => {
    const altitude = index * 10;
    const places = Array.from({ length: 73 }, (_, step) => [altitude, step * 5 - 180] as const);
    const texts: [number, string][] = [
      [36, String(altitude)],
      [72, String(altitude)],
    ];
    return line(places, index === 6 ? [...texts, [72, '南']] : texts);
  });
  return [...vertical, ...level];
}

/** Azimuths count from north through east; the hour angle takes the place of the right ascension. */
function horizonPoint(mirror: boolean, altitude: number, azimuth: number, latitude: number): Point {
  const [h, a, p] = [altitude, azimuth, latitude].map(toRadians);
  const sine = Math.sin(h) * Math.sin(p) + Math.cos(h) * Math.cos(p) * Math.cos(a);
  const declination = Math.asin(Math.max(-1, Math.min(1, sine)));
  const west = -Math.cos(h) * Math.sin(a);
  const south = Math.sin(h) * Math.cos(p) - Math.cos(h) * Math.sin(p) * Math.cos(a);
  return projectSkyPoint(mirror, toDegrees(declination), -toDegrees(Math.atan2(west, south)));
}
