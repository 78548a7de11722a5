import { type LunarMonth, lunarYear } from '../core/lunar';
import { remember } from '../core/remember';
import { SOLAR_TERMS, SolarTerm } from '../core/solar_term';
import { AlmanacSolarDate } from './solar_date';

const TERM_COUNT = 31;
const MONTH_COUNT = 15;

/** From 237 to 239 the court counted months one ahead; when it moved back, the eleventh month came twice. */
const REFORM = { from: 1807724, until: 1808699 };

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
  /** Day and time in the calendar. */
  date: AlmanacSolarDate;
  /** The exact moment, on a clock at UTC+8. */
  moment: AlmanacSolarDate;
}

/** What the almanac knows of the time around one solar year. */
export class AlmanacLunarYear {
  static readonly of: (year: number) => AlmanacLunarYear = remember((year) => new AlmanacLunarYear(year));

  /** Fifteen months, from the one that holds the winter solstice of the year before. */
  readonly months: readonly AlmanacLunarMonth[];

  /**
   * 31 terms, from the 大雪 of the year before to the 惊蛰 of the year after. A 节 stands at every even
   * place, a 中气 at every odd one.
   */
  readonly terms: readonly TermRecord[];

  private constructor(readonly year: number) {
    this.months = monthsAround(year);
    this.terms = Array.from({ length: TERM_COUNT }, (_, index) => {
      const term = SolarTerm.of(year, index - 1);
      return {
        name: SOLAR_TERMS[term.index],
        date: AlmanacSolarDate.ofJulianDay(term.calendarJulianDay),
        moment: AlmanacSolarDate.ofJulianDay(term.julianDay),
      };
    });
  }

  /** A month of the lunar year with this number; the number of a leap month is negative. */
  month(signedMonth: number) {
    return this.months.find((each) => each.year === this.year && each.month === signedMonth);
  }
}

function monthsAround(year: number): AlmanacLunarMonth[] {
  const solstice = SolarTerm.of(year, 0).dayNumber;
  const months = [year - 1, year, year + 1].flatMap((each) => lunarYear(each).months);
  const first = months.findLastIndex((month) => month.firstDayNumber <= solstice);
  return months.slice(first, first + MONTH_COUNT).map(renumbered);
}

function renumbered({ year, month, isLeap, signedMonth, dayCount, firstDayNumber }: LunarMonth): AlmanacLunarMonth {
  const record = { year, month: signedMonth, dayCount, firstDayNumber };
  if (firstDayNumber === REFORM.until) return { ...record, month: -11 };
  if (firstDayNumber < REFORM.from || firstDayNumber > REFORM.until) return record;
  if (month === 12) return { ...record, year: year + 1, month: 1 };
  return { ...record, month: isLeap ? -(month + 1) : month + 1 };
}
