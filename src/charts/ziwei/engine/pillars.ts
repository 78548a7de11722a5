import { AlmanacLunarDate } from '../../../calendar_core/almanac/lunar_date';
import { AlmanacSolarDate } from '../../../calendar_core/almanac/solar_date';
import { SolarDate } from '../../../calendar_core/core/civil';
import type { Ganzhi } from '../../../calendar_core/core/cycle';
import { needWholeNumber } from '../../common/rules/request_checks';
import type { DivideType } from './config';
import type { ChineseDate, PillarTexts } from './model';

/**
 * The two-hour period of an hour as charts count it: 0 from 00:00, 1 from 01:00, … 11 from 21:00. 子 is cut in two by
 * midnight, and its evening half is 12.
 */
export const ziweiTimeIndex = (hour: number) => (hour === 23 ? 12 : Math.floor((hour + 1) / 2));

export const LATE_ZI = 12;

/** The moment that stands for a two-hour period of a day. */
export function almanacDateOf(date: SolarDate, timeIndex: number) {
  if (!(date instanceof SolarDate)) throw new RangeError(`date is not a solar date: ${date}`);
  const hour = Math.max(0, 2 * needWholeNumber(timeIndex, 0, LATE_ZI, 'timeIndex') - 1);
  return AlmanacLunarDate.ofSolar(AlmanacSolarDate.of(date.year, date.month, date.day, hour, 30));
}

/** A year begins at the lunar new year or, "exact", on the day of 立春. */
export const yearPillarOf = (date: AlmanacLunarDate, divide: DivideType) =>
  divide === 'normal' ? date.yearPillarLunar : date.yearPillarByDay;

/** The four pillars. A month begins on the day of its solar term or, "exact", at its moment; a day begins at 23:00. */
export function chineseDateOf(
  date: SolarDate,
  timeIndex: number,
  yearDivide: DivideType = 'exact',
  monthDivide: DivideType = 'normal',
): ChineseDate {
  const moment = almanacDateOf(date, timeIndex);
  return {
    yearly: textsOf(yearPillarOf(moment, yearDivide)),
    monthly: textsOf(monthDivide === 'normal' ? moment.monthPillarByDay : moment.monthPillar),
    daily: textsOf(moment.dayPillarFrom23),
    hourly: textsOf(moment.hourPillar),
  };
}

const textsOf = ({ stem, branch }: Ganzhi): PillarTexts => [stem.name, branch.name];

/** 甲辰 丙寅 甲辰 庚午 */
export const chineseDateText = ({ yearly, monthly, daily, hourly }: ChineseDate) =>
  [yearly, monthly, daily, hourly].map((pillar) => pillar.join('')).join(' ');
