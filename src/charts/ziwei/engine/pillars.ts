import { AlmanacLunarDate } from '../../../calendar_core/almanac/almanac_lunar_date';
import type { Ganzhi } from '../../../calendar_core/core/cycle';
import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { FourPillars } from '../../../calendar_core/core/pillars';
import type { DivideType, ZiweiEngineConfig } from './config';
import type { AstrolabeInput, ChineseDate, StemBranchTexts } from './model';

/**
 * Returns the index of the double hour in charts: 0 from 00:00, 1 from 01:00, … 11 from 21:00. 子
 * is split at midnight, and its evening half is 12.
 */
export const ziweiTimeIndex = (hour: number) => (hour === 23 ? 12 : Math.floor((hour + 1) / 2));

/** Returns the four pillars that are displayed and saved with a chart. */
export const pillarsOf = ({ birth }: AstrolabeInput, { dayDivide }: ZiweiEngineConfig) =>
  FourPillars.of(birth, dayDivide === 'current' ? 'same day' : 'next day');

/**
 * Returns the pillars of a time for the periods of a chart. The year begins at the lunar new year
 * (`normal`) or on the day of 立春 (`exact`), the month on the day of its term (`normal`) or at its
 * moment (`exact`).
 */
export function pillarsByDivide(
  time: LocalDateTime,
  year: DivideType = 'exact',
  month: DivideType = 'normal',
) {
  const date = AlmanacLunarDate.ofTime(time);
  return new FourPillars(
    year === 'normal' ? date.yearPillarLunar : date.yearPillarByDay,
    month === 'normal' ? date.monthPillarByDay : date.monthPillar,
    date.dayPillarFrom23,
    date.hourPillar,
  );
}

export const chineseDateOf = ({
  yearPillar,
  monthPillar,
  dayPillar,
  hourPillar,
}: FourPillars): ChineseDate => ({
  yearly: textsOf(yearPillar),
  monthly: textsOf(monthPillar),
  daily: textsOf(dayPillar),
  hourly: textsOf(hourPillar),
});

const textsOf = ({ stem, branch }: Ganzhi): StemBranchTexts => [stem.name, branch.name];
