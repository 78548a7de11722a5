import { solsticeYear } from '../core/lunar';
import { remember } from '../core/remember';
import { SOLAR_TERMS, SolarTerm } from '../core/solar_term';
import { AlmanacSolarDate } from './solar_date';

const TERM_COUNT = 31;
const MONTH_COUNT = 15;
const MONTH_NUMBERS = [11, 12, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10];
const MONTH_NAMES = ['正', '二', '三', '四', '五', '六', '七', '八', '九', '十', '冬', '腊'];

/** Twice the court moved the new year a month ahead; when it moved back, the eleventh month came twice. */
const REFORMS = [
  { from: 1724360, until: 1729794 }, // years 9 to 23
  { from: 1807724, until: 1808699 }, // years 237 to 239
];

export interface AlmanacLunarMonth {
  year: number;
  /** Negative for a leap month. */
  month: number;
  dayCount: number;
  /** The Julian day at noon of the first day. */
  firstDayNumber: number;
}

export interface TermRecord {
  name: (typeof SOLAR_TERMS)[number];
  date: AlmanacSolarDate;
}

/** What the almanac knows of the time around one solar year. */
export class AlmanacLunarYear {
  static readonly of: (year: number) => AlmanacLunarYear = remember((year) => new AlmanacLunarYear(year));

  /** Fifteen months, from the one that holds the winter solstice of the year before. */
  readonly months: readonly AlmanacLunarMonth[];

  /**
   * The moments of 31 terms, from the 大雪 of the year before to the 惊蛰 of the year after. A 节 stands at every even
   * place, a 中气 at every odd one.
   */
  readonly terms: readonly TermRecord[];

  private constructor(readonly year: number) {
    this.months = monthsAround(year);
    this.terms = Array.from({ length: TERM_COUNT }, (_, index) => {
      const term = SolarTerm.of(year, index - 1);
      return { name: SOLAR_TERMS[term.index], date: AlmanacSolarDate.ofJulianDay(term.julianDay) };
    });
  }

  /** A month of the lunar year with this number; the number of a leap month is negative. */
  month(signedMonth: number) {
    return this.months.find((each) => each.year === this.year && each.month === signedMonth);
  }
}

/** 正 … 冬 腊, 闰 before the name of a leap month. */
export function lunarMonthName(signedMonth: number) {
  return (signedMonth < 0 ? '闰' : '') + MONTH_NAMES[Math.abs(signedMonth) - 1];
}

/** 2023年闰二月(29)天 */
export function lunarMonthText({ year, month, dayCount }: AlmanacLunarMonth) {
  return `${year}年${lunarMonthName(month)}月(${dayCount})天`;
}

function monthsAround(year: number) {
  const { newMoons } = solsticeYear(year);
  const leap = leapPosition(year);
  const months: AlmanacLunarMonth[] = [];
  for (let index = 0; index < MONTH_COUNT; index++) {
    const firstDayNumber = newMoons[index];
    const position = leap > 0 && index >= leap ? index - 1 : index;
    const shifted = REFORMS.some(({ from, until }) => firstDayNumber >= from && firstDayNumber < until);
    const repeated = REFORMS.some(({ until }) => firstDayNumber === until);
    const number = repeated ? 12 : MONTH_NUMBERS[(position + (shifted ? 1 : 0)) % 12];
    const before = months.at(-1);
    const startsYear = before && number < Math.abs(before.month);
    months.push({
      year: before ? before.year + (startsYear ? 1 : 0) : year - 1,
      month: index === leap && leap > 0 ? -number : repeated ? -11 : number,
      dayCount: newMoons[index + 1] - firstDayNumber,
      firstDayNumber,
    });
  }
  return months;
}

/** A leap month at the end of the lunar year is found by the count that begins with the next solstice. */
function leapPosition(year: number) {
  const { leap } = solsticeYear(year);
  if (leap > 0) return leap;
  const { leap: next } = solsticeYear(year + 1);
  return next === 1 || next === 2 ? next + 12 : 0;
}
