import { EarthlyBranch, Ganzhi, HeavenlyStem } from '../core/cycle';
import type { LocalDateTime } from '../core/local_date_time';
import { LUNAR_MONTH_NAMES, LunarDate } from '../core/lunar';
import { mod } from '../core/numbers';
import { FourPillars } from '../core/pillars';
import { SOLAR_TERMS, SolarTerm } from '../core/solar_term';
import { J2000 } from './frame';
import { dateTimeText } from './julian_text';

/** A term before or after a moment. */
export interface NearTerm {
  readonly name: string;
  readonly days: number;
  /** 2024-02-04 16:26:53 */
  readonly time: string;
}

/** The terms around a moment; 节 are those that open the months of the pillars. */
export interface SolarTermInfo {
  readonly previous: NearTerm;
  readonly next: NearTerm;
  readonly previousJie: NearTerm;
  readonly nextJie: NearTerm;
}

export const TRUE_TERMS = 0;
export const MEAN_TERMS = 1;

function checkQiMethod(qiMethod: number) {
  if (qiMethod === TRUE_TERMS || qiMethod === MEAN_TERMS) return;
  throw new RangeError(`qiMethod: Only 0 or 1 is supported (${qiMethod})`);
}

/** `qiMethod` 0 takes the true terms (定气), 1 the mean ones (平气). */
export function solarTermInfoAt(moment: LocalDateTime, qiMethod: number): SolarTermInfo {
  checkQiMethod(qiMethod);
  return qiMethod === TRUE_TERMS ? trueTermsAt(moment) : meanTermsAt(moment);
}

function trueTermsAt(moment: LocalDateTime): SolarTermInfo {
  const near = (term: SolarTerm): NearTerm => {
    const { time } = term;
    return { name: term.name, days: Math.abs(time.julianDay - moment.julianDay), time: time.secondText };
  };
  const previous = SolarTerm.inForceAt(moment);
  const previousJie = previous.isJie ? previous : previous.step(-1);
  return {
    previous: near(previous),
    next: near(previous.step(1)),
    previousJie: near(previousJie),
    nextJie: near(previousJie.step(2)),
  };
}

/** The time from one winter solstice to the next in 24 equal parts. */
function meanTermsAt(moment: LocalDateTime): SolarTermInfo {
  const { julianDay, year } = moment;
  const solstice = (solsticeYear: number) => SolarTerm.of(solsticeYear + 1, 0).julianDay;
  const first = julianDay >= solstice(year) ? year : year - 1;
  const start = solstice(first);
  const step = (solstice(first + 1) - start) / 24;
  const near = (index: number): NearTerm => {
    const at = start + index * step;
    return { name: SOLAR_TERMS[mod(index, 24)], days: Math.abs(at - julianDay), time: dateTimeText(at - J2000) };
  };
  const index = Math.floor((julianDay - start) / step);
  const jie = index % 2 ? index : index - 1;
  return { previous: near(index), next: near(index + 1), previousJie: near(jie), nextJie: near(jie + 2) };
}

/** Year and month pillar when months begin with mean terms; the year begins with 立春. */
export function meanTermYearMonthPillars(moment: LocalDateTime, termName: string): [Ganzhi, Ganzhi] {
  const term = SOLAR_TERMS.indexOf(termName as (typeof SOLAR_TERMS)[number]);
  const beforeSpring = term === 1 || term === 2 || (term === 0 && moment.month === 1);
  const year = Ganzhi.ofYearNumber(beforeSpring ? moment.year - 1 : moment.year);
  const months = term >= 3 ? Math.floor((term - 3) / 2) : term === 0 ? 10 : 11;
  const stemOfFirstMonth = (year.stem.index % 5) * 2 + 2;
  return [year, Ganzhi.ofParts(HeavenlyStem.of(stemOfFirstMonth + months), EarthlyBranch.of(months + 2))];
}

export interface ChartLunarDate {
  /** 闰 or nothing. */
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

export interface CalendarOptions {
  /** The day pillar changes at midnight, not at 23:00. */
  readonly splitZiHour: boolean;
  readonly qiMethod: number;
}

export interface ChartPillars {
  /** Stem and branch of year, month, day and hour. */
  readonly texts: readonly string[];
  /** 08:05 */
  readonly clock: string;
}

/**
 * `moment` is what the pillars go by: true solar time when a chart uses it. `clockMoment` is the time on the clock, by
 * which the terms are found.
 */
export function chartPillars(
  moment: LocalDateTime,
  clockMoment: LocalDateTime,
  { splitZiHour, qiMethod }: CalendarOptions,
): ChartPillars {
  const pillars = FourPillars.of(moment, splitZiHour ? 'same day' : 'next day');
  const { previous } = solarTermInfoAt(clockMoment, qiMethod);
  const [year, month] =
    qiMethod === MEAN_TERMS
      ? meanTermYearMonthPillars(clockMoment, previous.name)
      : [pillars.yearPillar, pillars.monthPillar];
  const texts = [year, month, pillars.dayPillar, pillars.hourPillar].flatMap(({ stem, branch }) => [
    stem.name,
    branch.name,
  ]);
  return { texts, clock: moment.clockText };
}
