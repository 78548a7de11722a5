import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { mod } from '../../../calendar_core/core/numbers';
import type { MansionPlacement } from '../../../calendar_core/ephemeris/mansions';
import type { SolarTermInfo } from '../../../calendar_core/ephemeris/term_info';
import { ringPlaceAt, sumWidths } from './ring_places';
import type { QizhengSettings } from './settings';
import { MANSIONS, PALACES, TERMS_FROM_EQUINOX } from './tables';

/**
 * Positions of the palaces and mansions relative to the ephemeris. `toPalaceRing` and
 * `toMansionRing` add the shifts.
 */
export interface ChartSystem {
  /** From the ephemeris to the ring of the palaces. */
  readonly palaceShift: number;
  /**
   * Added to that by 果老星宗, which takes the sun's position from old tables; 0 in other systems.
   */
  readonly sunShift: number;
  /** From the ring of the palaces to that of the mansions. */
  readonly mansionShift: number;
  /** Widths in degrees, 戌 to 亥. */
  readonly palaceWidths: readonly number[];
  /** Widths in degrees, 壁 to 室. */
  readonly mansionWidths: readonly number[];
  /** The first degree of each mansion by the actual stars. */
  readonly boundaries: readonly number[];
}

export interface MansionPalaceDegree {
  readonly mansion: string;
  readonly mansionDegree: number;
  readonly palace: string;
  readonly palaceDegree: number;
}

type CoordinateSystem = QizhengSettings['coordinateSystem'];
type ByCoordinates = Readonly<Record<CoordinateSystem, readonly number[]>>;

const XINGXUE_WIDTHS = [
  9, 18, 13, 15, 11, 15.5, 0.5, 9, 30, 3, 13, 7, 17, 20, 19, 12, 10, 16, 6, 6, 17, 10, 22, 7, 11, 9,
  16, 18,
];
export const STANDARD_WIDTHS: ByCoordinates = {
  赤道星距: [
    8.48, 16.36, 11.63, 15.37, 11.14, 15.15, 2.05, 10.94, 32.82, 2.17, 13.11, 6.21, 17, 18.48,
    17.05, 11.93, 9.07, 16.06, 5.52, 6.41, 18.82, 10.25, 24.84, 7.1, 11.19, 8.82, 15.18, 16.85,
  ],
  黄道星距: [
    8.9, 17.6, 10.4, 14.8, 12.1, 15.8, 1, 11.8, 30.5, 2.9, 15.3, 5.9, 15, 18.7, 17.1, 12.8, 8.9,
    16.3, 5.4, 6.4, 18.6, 10.7, 23.8, 7.9, 10.9, 9.4, 15.3, 15.8,
  ],
};
const CUSTOM_FALLBACK_WIDTHS: ByCoordinates = {
  赤道星距: [
    8.54, 16.8395, 12.2244, 15.3614, 10.9301, 16.5323, 1.4591, 10.6085, 32.1395, 1.4917, 12.4608,
    5.9667, 17.0783, 19.02, 17.3521, 11.9283, 9.5065, 17.0209, 5.5852, 7.7092, 18.4628, 9.951,
    23.8023, 6.6546, 10.9625, 8.5494, 14.7359, 17.13,
  ],
  黄道星距: [
    11.42, 13.39, 12.97, 12.48, 9.05, 15.14, 1.08, 10.62, 30.43, 4.57, 16.98, 8.41, 18, 17.03,
    13.12, 10.66, 10.58, 17.85, 4.86, 8.35, 15.11, 8.92, 23.87, 7.67, 11.67, 9.96, 20.13, 15.68,
  ],
};
/** Degrees that the sun moves in each term, from 春分 on. */
const GUOLAO_TERM_WIDTHS: ByCoordinates = {
  赤道星距: [
    14.38, 13.4, 13.59, 15.37, 14.09, 15.22, 14.87, 15.76, 16.25, 14.38, 14.04, 14.78, 14.53, 14.09,
    13.31, 16.06, 15.86, 16.84, 16.15, 16.94, 17.29, 13.74, 15.17, 13.89,
  ],
  黄道星距: [
    14.9, 14.6, 12.4, 14.8, 15.1, 14.8, 15.8, 16, 14.4, 16.2, 12, 15, 14.7, 14.1, 13.7, 16.3, 15.8,
    16.6, 16.7, 15.8, 17.8, 14.4, 15.3, 12.8,
  ],
};

const EQUAL_PALACES = new Array<number>(12).fill(30);
const PRECESSION_A_YEAR = 0.013962777777777777;

/** Whether the widths close the ring. The user may have typed others. */
const isRing = (widths: readonly number[]) =>
  widths.every((width) => width > 0) && sumWidths(widths, 0, widths.length).toFixed(2) === '360.00';

interface ChartSystemFacts {
  settings: QizhengSettings;
  moment: LocalDateTime;
  terms: SolarTermInfo;
  /** Longitude of the sun in the sky, without the user's offsets. */
  sun: number;
  /** Degrees at birth. */
  precession: number;
  mansions: MansionPlacement;
}

export function computeChartSystem(facts: ChartSystemFacts): ChartSystem {
  const { settings, mansions } = facts;
  const ownWidths = settings.customPalaceWidths.slice(0, 12);
  const isOwn = settings.chartSystem === '自定义盘' && settings.customPalaceSource !== '今制等宫';
  return {
    sunShift: 0,
    ...shiftsOf(facts),
    palaceWidths: isOwn && isRing(ownWidths) ? ownWidths : EQUAL_PALACES,
    mansionWidths: mansionWidths(settings, mansions.boundaries),
    boundaries: mansions.boundaries,
  };
}

function mansionWidths(settings: QizhengSettings, starts: readonly number[]) {
  const { chartSystem, coordinateSystem, customMansionSource, customMansionWidths } = settings;
  const widthsByStars = () =>
    starts.map((start, index) => mod(starts[(index + 1) % 28] - start, 360));
  switch (chartSystem) {
    case '星学大成':
      return XINGXUE_WIDTHS;
    case '回归今宿':
    case '郑案今宿':
    case '玄枵虚中':
      return widthsByStars();
    case '自定义盘':
      if (customMansionSource === '今宿') return widthsByStars();
      return isRing(customMansionWidths)
        ? customMansionWidths
        : CUSTOM_FALLBACK_WIDTHS[coordinateSystem];
    default:
      return STANDARD_WIDTHS[coordinateSystem];
  }
}

/** Returns the shifts of a system. Their constants are traditional and can't be derived. */
function shiftsOf({ settings, moment, terms, sun, precession, mansions }: ChartSystemFacts) {
  const { year, month, day } = moment;
  const isEcliptic = settings.coordinateSystem === '黄道星距';
  const { boundaries, zeroPoint } = mansions;
  const firstStar = boundaries[0] > boundaries[27] ? boundaries[0] - 360 : boundaries[0];
  const sinceEpoch = (year + (month - 1) / 12 + day / 365.25 - 2000.2222) * -PRECESSION_A_YEAR;
  const mansionShift = isEcliptic ? 10.6 : 10.0567;
  switch (settings.chartSystem) {
    case '果老星宗':
      return {
        sunShift: guolaoSun(terms, settings.coordinateSystem) - sun,
        mansionShift,
        palaceShift: isEcliptic ? -7.6 : -7.056,
      };
    case '回归今宿':
      return { mansionShift: -firstStar, palaceShift: 0 };
    case '回归古宿':
      return { mansionShift, palaceShift: 0 };
    case '古宿岁差':
      return { mansionShift: isEcliptic ? sinceEpoch - 3.168 : -firstStar, palaceShift: 0 };
    case '郑案恒星':
      return { mansionShift, palaceShift: sinceEpoch - (isEcliptic ? 13.768 : 13.765) };
    case '郑案今宿':
    case '玄枵虚中':
      return { mansionShift: zeroPoint - firstStar, palaceShift: -zeroPoint };
    case '自定义盘':
      return ownShifts(settings, precession, firstStar);
    default:
      return { mansionShift, palaceShift: sinceEpoch - 13.765 };
  }
}

function ownShifts(settings: QizhengSettings, precession: number, firstStar: number) {
  const { customPositioning, precessionCorrection } = settings;
  const [equinox, startOfBi] = settings.customPalaceWidths.slice(12);
  switch (customPositioning) {
    case '天文计算':
      return { mansionShift: -firstStar, palaceShift: 0 };
    case '春分日躔戌零':
      return { mansionShift: -startOfBi, palaceShift: 0 };
    case '果老口诀校正':
      return {
        mansionShift: -precession - startOfBi,
        palaceShift: (precessionCorrection ? precession : 0) + equinox,
      };
    default:
      return {
        mansionShift: (keepsToStars(settings) ? -precession : 0) - startOfBi,
        palaceShift: equinox,
      };
  }
}

/** Whether the user's own system follows the precession of the stars. */
const keepsToStars = ({ customPositioning, precessionCorrection }: QizhengSettings) =>
  customPositioning === '岁差校正' ||
  (precessionCorrection &&
    (customPositioning === '果老口诀校正' || customPositioning === '自定义'));

/** Returns the sun's position by the old widths of the terms, from the March equinox on. */
function guolaoSun({ previous, next }: SolarTermInfo, coordinateSystem: CoordinateSystem) {
  const widths = GUOLAO_TERM_WIDTHS[coordinateSystem];
  const term = TERMS_FROM_EQUINOX.indexOf(previous.name);
  return sumWidths(widths, 0, term) + (widths[term] * previous.days) / (previous.days + next.days);
}

/** Converts a longitude of the ephemeris to degrees from the start of the ring of the palaces. */
export const toPalaceRing = ({ sunShift, palaceShift }: ChartSystem, longitude: number) =>
  longitude + sunShift + palaceShift;
/** Converts a longitude of the ephemeris to degrees on the ring of the mansions. */
export const toMansionRing = (system: ChartSystem, longitude: number) =>
  toPalaceRing(system, longitude) + system.mansionShift;

export const palacePlace = (system: ChartSystem, longitude: number) =>
  ringPlaceAt(system.palaceWidths, toPalaceRing(system, longitude));

export function placeLongitude(system: ChartSystem, longitude: number): MansionPalaceDegree {
  const mansion = ringPlaceAt(system.mansionWidths, toMansionRing(system, longitude));
  const palace = palacePlace(system, longitude);
  return {
    mansion: MANSIONS[mansion.index],
    mansionDegree: mansion.degree,
    palace: PALACES[palace.index],
    palaceDegree: palace.degree,
  };
}

/** The mansion and degree at which each palace begins: "戌奎03.1234". */
export function palaceCuspTable({
  mansionShift,
  palaceWidths,
  mansionWidths: widths,
}: ChartSystem): string[] {
  let start = mansionShift;
  return PALACES.map((palace, index) => {
    const { index: mansion, degree } = ringPlaceAt(widths, start);
    start += palaceWidths[index];
    return palace + MANSIONS[mansion] + degree.toFixed(4).padStart(7, '0');
  });
}

/**
 * Returns the degrees to subtract from the second moment, so that it matches the stars of the birth
 * chart.
 */
export function precessionSinceBirth(settings: QizhengSettings, birth: number, second: number) {
  const { chartSystem } = settings;
  const shifts =
    chartSystem === '郑案恒星' ||
    chartSystem === '郑案今宿' ||
    (chartSystem === '自定义盘' && keepsToStars(settings));
  return shifts ? second - birth : 0;
}
