import { CycleItem, indexOfName } from './cycle';
import { LocalDateTime } from './local_date_time';
import { civilOfDayNumber, dayNumberOf, MAX_YEAR, SolarDate } from './solar_date';
import { termMoment } from './sun_moon';
import { calendarTermMoment, termDay, termNumberNear } from './term_days';

const YEAR_DAYS = 365.2422;
const TERM_STEP = YEAR_DAYS / 24;
const SOLSTICE_OF_2000 = dayNumberOf(2000, 12, 21);
const DAY_SECONDS = 86400;
const HALF_SECOND = 0.5 / DAY_SECONDS;
/** The 春分 that has the number 0 in `sun_moon.ts`. */
const TERM_0 = { year: 1999, index: 6 };

// biome-ignore format: rows of a table
export const SOLAR_TERMS = [
  '冬至', '小寒', '大寒', '立春', '雨水', '惊蛰', '春分', '清明', '谷雨', '立夏', '小满', '芒种',
  '夏至', '小暑', '大暑', '立秋', '处暑', '白露', '秋分', '寒露', '霜降', '立冬', '小雪', '大雪',
] as const;

/**
 * One of the 24 solar terms (节气), which the sun reaches every 15°. The terms of a year begin with
 * the winter solstice, 冬至, of the previous December.
 */
export class SolarTerm extends CycleItem {
  /** Accepts any integer index: 24 is the 冬至 that opens the next year. */
  static of(year: number, index: number) {
    return new SolarTerm(year + Math.floor(index / 24), index);
  }

  static named(year: number, name: string) {
    return new SolarTerm(year, indexOfName(SOLAR_TERMS, name));
  }

  /**
   * Returns the term in force at a time. Terms take effect at their exact moment, not at midnight.
   */
  static inForceAt(time: LocalDateTime) {
    const { julianDay } = time;
    let number = termNumberNear(julianDay);
    while (termMoment(number) > julianDay + HALF_SECOND) number--;
    return SolarTerm.of(TERM_0.year, TERM_0.index + number);
  }

  /** Returns the latest term whose day is not after a date. */
  static onDate(date: SolarDate) {
    let term = SolarTerm.of(date.year, date.month * 2 + 1);
    while (term.dayNumber > date.dayNumber) term = term.step(-1);
    return term;
  }

  /** Returns the term whose day is a date, if any. */
  static beginningOn(date: SolarDate) {
    const term = SolarTerm.onDate(date);
    return term.dayNumber === date.dayNumber ? term : undefined;
  }

  private constructor(
    readonly year: number,
    index: number,
  ) {
    super(SOLAR_TERMS, index);
  }

  /** The day number of the day that the calendar assigns to the term. */
  get dayNumber() {
    return termDay(this.meanDay);
  }

  get solarDate() {
    return SolarDate.ofDayNumber(this.dayNumber);
  }

  /**
   * The time on that day. Pages show it. Before 1929, a term close to midnight may belong to the
   * adjacent day, and gets its last or first second. The pillars change at `time`.
   */
  get calendarTime() {
    const midnight = this.dayNumber - 0.5;
    const lastSecond = midnight + 1 - 1 / DAY_SECONDS;
    return LocalDateTime.ofJulianDay(
      Math.min(Math.max(calendarTermMoment(this.meanDay), midnight), lastSecond),
    );
  }

  private get meanDay() {
    return SOLSTICE_OF_2000 + (this.year - 2001) * YEAR_DAYS + this.index * TERM_STEP;
  }

  /** The Julian day at UTC+8 when the sun reaches the term. */
  get julianDay() {
    return termMoment((this.year - TERM_0.year) * 24 + this.index - TERM_0.index);
  }

  /** The time at UTC+8 when the sun reaches the term, rounded to the second. */
  get time() {
    return LocalDateTime.ofJulianDay(this.julianDay);
  }

  /** Whether the term lies in the years 1 to 9999 and therefore has a date. */
  get isInRange() {
    const { year } = civilOfDayNumber(this.dayNumber);
    return year >= 1 && year <= MAX_YEAR;
  }

  /** A 节 begins a month of the pillars, a 中气 is in its middle. */
  get isJie() {
    return this.index % 2 === 1;
  }

  get isMidTerm() {
    return !this.isJie;
  }

  step(terms: number) {
    return SolarTerm.of(this.year, this.index + terms);
  }
}

/**
 * Returns the occurrence of each term that is closest to a time in whole days, the earlier one if
 * there are two.
 */
export function nearestTimeOfEachSolarTerm(time: LocalDateTime) {
  const distance = (other: LocalDateTime) =>
    Math.trunc(Math.abs(other.date.julianDay - time.julianDay));
  const nearest = new Map<string, LocalDateTime>();
  for (const year of [time.year - 1, time.year, time.year + 1]) {
    for (const name of SOLAR_TERMS) {
      const term = SolarTerm.named(year, name);
      if (!term.isInRange) continue;
      const candidate = term.calendarTime;
      const best = nearest.get(name);
      if (!best || distance(candidate) < distance(best)) nearest.set(name, candidate);
    }
  }
  return nearest;
}
