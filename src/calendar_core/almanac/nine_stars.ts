import { EarthlyBranch, Ganzhi } from '../core/cycle';
import type { LocalDateTime } from '../core/local_date_time';
import { LunarDate, type LunarMonth } from '../core/lunar_date';
import { mod } from '../core/numbers';
import { dayPillar } from '../core/pillars';
import type { SolarDate } from '../core/solar_date';
import { SolarTerm } from '../core/solar_term';
import { type NineStarInfo, nineStarTable } from '../data/nine_stars';
import type { TimeScale } from './energy';

// The nine stars (九宫飞星) that rule years, months, days and hours, by their numbers 1 to 9.

export type NineStarDisplayMode = 'xuankong' | 'beidou' | 'taiyi' | 'qimen';

/** The palaces row by row, south at the top: 巽 离 坤, 震 中 兑, 艮 坎 乾. */
const GRID_PALACES = [4, 9, 2, 3, 5, 7, 8, 1, 6];

const ERAS = ['上元', '中元', '下元'];

const starNumber = (index: number) => mod(index, 9) + 1;

/** Returns the star that rules a time on a scale. The year changes at the lunar new year. */
export function nineStarNumberForScale(time: LocalDateTime, scale: TimeScale) {
  const { lunarMonth } = LunarDate.ofSolarDate(time.date);
  switch (scale) {
    case 'year':
      return yearNineStar(lunarMonth.year);
    case 'month':
      return monthNineStar(lunarMonth);
    case 'day':
      return dayNineStar(time.date);
    case 'hour':
      return hourNineStar(time);
  }
}

/**
 * Returns the numbers in the nine palaces, in the order of the grid, with `center` in the middle.
 */
export const flyStarNumbers = (center: number, direction: 1 | -1 = 1) =>
  GRID_PALACES.map((palace) => starNumber(center - 1 + direction * (palace - 5)));

export function flyingStarGrid(center: number): NineStarInfo[] {
  return flyStarNumbers(center).map((number) => nineStarTable[number - 1]);
}

export function starNameForMode(star: NineStarInfo, mode: NineStarDisplayMode) {
  return star[`${mode}Name`];
}

export function verdictForMode(star: NineStarInfo, mode: NineStarDisplayMode) {
  return mode === 'beidou' ? star.xuankongVerdict : star[`${mode}Verdict`];
}

const COLORS = '白黑碧绿黄白赤白紫';

/** 一白水 */
export function nineStarText(number: number) {
  const { numeral, element } = nineStarTable[number - 1];
  return numeral + COLORS[number - 1] + element;
}

/** 九运 and 下元: nine periods of twenty years make up three eras. */
export function ninePeriod(lunarYear: number) {
  const index = mod(Math.floor((lunarYear - 1864) / 20), 9);
  return { name: `${nineStarTable[index].numeral}运`, era: ERAS[Math.floor(index / 3)] };
}

/** The star falls by one each year. The eras make up for the restart of the sixty pairs. */
export function yearNineStar(lunarYear: number) {
  return starNumber(
    3 * ERAS.indexOf(ninePeriod(lunarYear).era) - Ganzhi.ofYearNumber(lunarYear).index,
  );
}

/** The star falls by one each month, and so by twelve, or three modulo 9, each year. */
function monthNineStar(month: LunarMonth) {
  const yearBranch = month.lunarYear.pillar.branch.index;
  const monthBranch = month.pillar.branch.index;
  return starNumber(-3 * yearBranch - monthBranch - (monthBranch < 2 ? 3 : 0));
}

/** The star rises from the 甲子 day nearest to 冬至 and falls from the one nearest to 夏至. */
function dayNineStar({ year, dayNumber }: SolarDate) {
  const winter = nearestFirstDay(SolarTerm.of(year, 0));
  const summer = nearestFirstDay(SolarTerm.of(year, 12));
  const nextWinter = nearestFirstDay(SolarTerm.of(year + 1, 0));
  if (dayNumber < winter) return starNumber(winter - dayNumber - 1);
  if (dayNumber < summer) return starNumber(dayNumber - winter);
  if (dayNumber < nextWinter) return starNumber(nextWinter - dayNumber - 1);
  return starNumber(dayNumber - nextWinter);
}

/** The star rises until 夏至 and falls in the rest of the year. */
function hourNineStar({ date, hour }: LocalDateTime) {
  const index = EarthlyBranch.ofHour(hour).index + 3 * dayPillar(date).branch.index;
  return starNumber(date.dayNumber < SolarTerm.of(date.year, 12).dayNumber ? index : 8 - index);
}

/** Returns the 甲子 day nearest to a term; of two equally near, the later. */
const nearestFirstDay = (term: SolarTerm) => term.dayNumber + dayPillar(term).stepsToNearestFirst;
