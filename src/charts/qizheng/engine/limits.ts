import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { mod } from '../../../calendar_core/core/numbers';
import type { ChartLunarDate } from '../../../calendar_core/ephemeris/term_info';
import type { ChartSystem } from './chart_system';
import {
  type BirthFacts,
  heavenPlateDegree,
  heavenPlateTurnsByMinute,
  type LifePalaceInfo,
} from './life_body';
import { ringPlaceAt, sumWidths } from './ring_places';
import type { QizhengSettings } from './settings';
import type { MomentSky } from './sky';
import { branchAt, branchIndex, fixed2, MANSIONS } from './tables';

/**
 * The limits of a life and the position of the second moment in them. From the palace of life on,
 * each palace rules some years (大限). Within them others change with the year (小限) and the month
 * (月限).
 */
export interface ChartLimits extends LimitPoint {
  /** Years in which the twelve limits begin, and their lengths in years. */
  readonly starts: readonly number[];
  readonly lengths: readonly number[];
  /** 童限, the years before the second limit. */
  readonly childLimit: number;
  /** 虚岁 */
  readonly nominalAge: number;
  /** Fraction of the lunar year that had passed at birth. */
  readonly birthYearFraction: number;
  readonly age: number;
  /** Branches: 小限, the limit of the age table, 月限. */
  readonly minorLimit: string;
  readonly tableLimit: string;
  readonly monthLimit: string;
}

interface LimitPoint {
  /** Degrees covered since the first limit began, counting thirty per palace. */
  readonly limitDegree: number;
  /** Index of the ruling palace, 0 for 戌. */
  readonly limitPalace: number;
  readonly limitPalaceDegree: number;
  /**
   * Degrees covered by the actual widths of the palaces, and degrees left until the start of 戌.
   */
  readonly covered: number;
  readonly remaining: number;
  /** Mansion and degree of the limit point. */
  readonly limitMansion: readonly [string, string];
}

type DatedMoment = Pick<MomentSky, 'moment' | 'lunar' | 'pillars'>;

/** Years of the limits after the first. */
const LATER_LENGTHS = [10, 11, 15, 8, 7, 11, 4.5, 4.5, 4.5, 5, 5];
/** Steps back from the palace of life by age, for a hundred years. */
const AGE_TABLE = [
  0, 0, 6, 6, 4, 8, 0, 0, 6, 6, 4, 8, 0, 0, 6, 11, 11, 5, 5, 3, 7, 11, 11, 5, 5, 10, 10, 4, 4, 6, 2,
  10, 10, 4, 4, 6, 9, 9, 3, 3, 1, 5, 9, 9, 3, 3, 1, 5, 9, 9, 3, 8, 8, 2, 2, 4, 0, 8, 8, 7, 7, 1, 1,
  3, 11, 7, 6, 6, 0, 0, 10, 2, 6, 6, 0, 0, 10, 5, 5, 11, 11, 1, 4, 4, 10, 10, 3, 3, 9, 9, 7, 2, 2,
  8, 8, 10, 1, 1, 7, 7,
];

/** Fraction of the lunar year that has passed. */
export const lunarYearFraction = ({ month, day }: ChartLunarDate, yearDays: number) =>
  (month - 1) / 12 + (day - 1) / yearDays;

/** Converts a date to a fractional year. */
export const decimalYearOf = ({ year, month, day }: LocalDateTime) =>
  year + (month - 1) / 12 + day / 365.25;

/** Nine or ten years, by the setting or by the sun's half of the year. */
export const childLimitBaseYears = ({ childLimitMode }: QizhengSettings, sun: number) =>
  childLimitMode === '九年童限' || (childLimitMode === '九<秋分>十' && sun < 180) ? 9 : 10;

export function computeChartLimits(
  facts: BirthFacts,
  life: LifePalaceInfo,
  birth: DatedMoment,
  second: DatedMoment,
): ChartLimits {
  const { settings, system, bodyDegrees } = facts;
  const lifeBranch = branchIndex(life.palace);
  const lifeDegree = Number(fixed2(life.palaceDegree));
  const firstYears =
    childLimitBaseYears(settings, bodyDegrees[0]) +
    (lifeDegree / widthAfter(system, lifeBranch, 0)) * 10;
  const isSolarAge = settings.ageMode === '公历周岁';
  const childLimit = firstYears + (isSolarAge ? 0 : lunarYearFraction(birth.lunar, 365.2422));
  const lengths = [childLimit, ...LATER_LENGTHS];
  const { year, month, day } = birth.moment;
  const starts = [isSolarAge ? year + (month - 1) / 12 + day / 365.2422 : birth.lunar.year];
  for (const length of lengths.slice(0, -1)) starts.push(starts.at(-1)! + length);

  const age = decimalYearOf(second.moment) - decimalYearOf(birth.moment);
  const nominalAge = second.lunar.year - birth.lunar.year + 1;
  const minorLimit = minorLimitBranch(settings, lifeBranch, birth, second);
  return {
    starts,
    lengths,
    childLimit,
    nominalAge,
    birthYearFraction: lunarYearFraction(birth.lunar, birth.lunar.leapPrefix ? 386 : 355),
    age,
    minorLimit: branchAt(minorLimit),
    tableLimit: branchAt(lifeBranch - AGE_TABLE[mod(nominalAge - 1, 100)]),
    monthLimit: branchAt(
      minorLimit + birth.pillars.monthPillar.branch.index - second.pillars.monthPillar.branch.index,
    ),
    ...limitPoint(facts, lifeBranch, lifeDegree, [firstYears, ...LATER_LENGTHS], age),
  };
}

/** The width of the palace some steps after that of a branch. */
const widthAfter = ({ palaceWidths }: ChartSystem, branch: number, steps: number) =>
  palaceWidths[mod(10 - branch - steps, 12)];

/** Returns the point that the limits have reached. After the last limit they start over. */
function limitPoint(
  facts: BirthFacts,
  lifeBranch: number,
  lifeDegree: number,
  years: readonly number[],
  age: number,
): LimitPoint {
  const { settings, system } = facts;
  let current = 0;
  let spent = age % sumWidths(years, 0, 12);
  while (current < 11 && spent >= years[current]) {
    spent -= years[current];
    current++;
  }

  // This theme omits the part of the first palace beyond the point of life.
  const isRenDun = settings.theme === '壬遁七政';
  const omitted = isRenDun ? 30 - lifeDegree : 0;
  const widths = years.map(
    (_, steps) => widthAfter(system, lifeBranch, steps) - (steps === 0 ? omitted : 0),
  );
  const skipped = current === 0 ? omitted : 0;
  const inPalace = spent * (widths[current] / years[current]);
  const covered = sumWidths(widths, 0, current) + inPalace;
  const palacesToXu = mod(11 - lifeBranch, 12);
  const start = isRenDun && palacesToXu === 0 ? widths[0] + 330 : sumWidths(widths, 0, palacesToXu);

  const plate = heavenPlateTurnsByMinute(settings)
    ? heavenPlateDegree(facts)
    : start + system.mansionShift;
  const mansion = ringPlaceAt(system.mansionWidths, plate - covered);
  return {
    limitDegree: 30 * current + skipped + spent * ((30 - skipped) / years[current]),
    limitPalace: mod(10 - lifeBranch - current, 12),
    limitPalaceDegree: inPalace + skipped,
    covered,
    remaining: start - covered,
    limitMansion: [MANSIONS[mansion.index], mansion.degree.toFixed(1)],
  };
}

function minorLimitBranch(
  settings: QizhengSettings,
  lifeBranch: number,
  birth: DatedMoment,
  second: DatedMoment,
) {
  if (settings.minorLimitChange === '小限立春交脱') {
    return mod(
      lifeBranch + birth.pillars.yearPillar.branch.index - second.pillars.yearPillar.branch.index,
      12,
    );
  }
  const years = second.lunar.year - birth.lunar.year;
  const dayOfYear = ({ lunar: { month, day } }: DatedMoment) => 100 * month + day;
  const isLeapBirthMonth =
    second.lunar.leapPrefix !== '' && second.lunar.month === birth.lunar.month;
  const hadBirthday = dayOfYear(second) >= dayOfYear(birth) || isLeapBirthMonth;
  const passed = years > 0 && !hadBirthday ? years - 1 : years;
  return mod((settings.theme === '壬遁七政' ? 3 : lifeBranch) - passed, 12);
}
