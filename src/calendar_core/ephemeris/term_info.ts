import type { LocalDateTime } from '../core/local_date_time';
import { LUNAR_MONTH_NAMES, LunarDate } from '../core/lunar_date';
import { FourPillars } from '../core/pillars';
import { SolarTerm } from '../core/solar_term';
import { J2000 } from './coordinates';
import { dateTimeText } from './date_time_text';

/** A solar term before or after a time. */
export interface NearTerm {
  readonly name: string;
  readonly days: number;
  /** 2024-02-04 16:26:53 */
  readonly time: string;
}

/** The solar terms around a time. A 节 is one that begins a month of the pillars. */
export interface SolarTermInfo {
  readonly previous: NearTerm;
  readonly next: NearTerm;
  readonly previousJie: NearTerm;
  readonly nextJie: NearTerm;
}

const TRUE_TERMS = 0;
const MEAN_TERMS = 1;

function checkQiMethod(qiMethod: number) {
  if (qiMethod === TRUE_TERMS || qiMethod === MEAN_TERMS) return;
  throw new RangeError(`qiMethod: Only 0 or 1 is supported (${qiMethod})`);
}

/** `qiMethod` 0 uses true terms (定气), 1 mean terms (平气). */
export function solarTermInfoAt(moment: LocalDateTime, qiMethod: number): SolarTermInfo {
  const timeOf = qiMethod === MEAN_TERMS ? meanTermTime : (term: SolarTerm) => term.julianDay;
  const near = (term: SolarTerm): NearTerm => {
    const time = timeOf(term);
    return {
      name: term.name,
      days: Math.abs(time - moment.julianDay),
      time: dateTimeText(time - J2000),
    };
  };
  const previous = termInForceAt(moment, qiMethod);
  const previousJie = previous.isJie ? previous : previous.step(-1);
  return {
    previous: near(previous),
    next: near(previous.step(1)),
    previousJie: near(previousJie),
    nextJie: near(previousJie.step(2)),
  };
}

function termInForceAt(moment: LocalDateTime, qiMethod: number) {
  checkQiMethod(qiMethod);
  const trueTerm = SolarTerm.inForceAt(moment);
  if (qiMethod === TRUE_TERMS) return trueTerm;
  // A mean term is only days away from the true one, before or after it.
  let term = trueTerm.step(1);
  while (meanTermTime(term) > moment.julianDay) term = term.step(-1);
  return term;
}

/** Mean terms divide the time between two winter solstices into 24 equal parts. */
function meanTermTime({ year, index }: SolarTerm) {
  const solstice = SolarTerm.of(year, 0).julianDay;
  return solstice + ((SolarTerm.of(year + 1, 0).julianDay - solstice) * index) / 24;
}

export interface ChartLunarDate {
  /** 闰 or an empty string. */
  readonly leapPrefix: string;
  readonly year: number;
  readonly month: number;
  /** 正 to 十二 */
  readonly monthName: string;
  readonly day: number;
  /** 初一 to 三十 */
  readonly dayName: string;
  /** 0 on 正月初一. */
  readonly dayOfYear: number;
}

export function chartLunarDate(moment: LocalDateTime): ChartLunarDate {
  const date = LunarDate.ofSolarDate(moment.date);
  const { lunarMonth } = date;
  return {
    leapPrefix: lunarMonth.isLeap ? '闰' : '',
    year: date.year,
    month: lunarMonth.month,
    monthName: LUNAR_MONTH_NAMES[lunarMonth.month - 1].slice(0, -1),
    day: date.day,
    dayName: date.dayName,
    dayOfYear: date.dayNumber - lunarMonth.lunarYear.firstDayNumber,
  };
}

export interface ChartCalendarOptions {
  /** Whether the day pillar changes at midnight, not at 23:00. */
  readonly splitZiHour: boolean;
  readonly qiMethod: number;
}

export const chartPillars = (
  moment: LocalDateTime,
  { splitZiHour, qiMethod }: ChartCalendarOptions,
) => FourPillars.of(moment, splitZiHour ? 'same day' : 'next day', termInForceAt(moment, qiMethod));
