import { CalendarValue } from './calendar_value';
import { mod } from './numbers';

// Julian calendar up to 1582-10-04, Gregorian from 1582-10-15; the ten days between don't exist.
// A day number is a Julian Day Number, the Julian day at noon: 2451545 is 2000-01-01.

/** The last supported year; the first is 1. */
export const MAX_YEAR = 9999;
const FIRST_GREGORIAN_DAY = 2299161;
const MONTH_LENGTHS = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];
const WEEKDAYS = ['日', '一', '二', '三', '四', '五', '六'] as const;
const WEEK_NAMES = ['第一周', '第二周', '第三周', '第四周', '第五周', '第六周'];

export interface CivilDay {
  year: number;
  month: number;
  day: number;
}

const isLeapYear = (year: number) =>
  year < 1600 ? year % 4 === 0 : (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0;

/** Returns the number of days in a month: 21 for October 1582. */
export function daysInMonth(year: number, month: number) {
  if (year === 1582 && month === 10) return 21;
  return month === 2 && isLeapYear(year) ? 29 : MONTH_LENGTHS[month - 1];
}

/** Returns the day number. Doesn't validate: a day beyond its month counts on into the next. */
export function dayNumberOf(year: number, month: number, day: number) {
  const [y, m] = month <= 2 ? [year - 1, month + 12] : [year, month];
  const century = Math.floor(y / 100);
  const gregorian = year * 372 + month * 31 + day >= 588829; // from 15 October 1582 on
  const correction = gregorian ? 2 - century + Math.floor(century / 4) : 0;
  return Math.floor((y + 4716) * 365.25) + Math.floor((m + 1) * 30.6001) + day + correction - 1524;
}

export function civilOfDayNumber(dayNumber: number): CivilDay {
  let a = dayNumber;
  if (dayNumber >= FIRST_GREGORIAN_DAY) {
    const century = Math.floor((dayNumber - 1867216.25) / 36524.25);
    a += 1 + century - Math.floor(century / 4);
  }
  const b = a + 1524;
  const c = Math.floor((b - 122.1) / 365.25);
  const d = Math.floor(c * 365.25);
  const e = Math.floor((b - d) / 30.6001);
  const month = e < 14 ? e - 1 : e - 13;
  return { year: month > 2 ? c - 4716 : c - 4715, month, day: b - d - Math.floor(e * 30.6001) };
}

/** The day number of the last supported date. */
export const MAX_DAY_NUMBER = dayNumberOf(MAX_YEAR, 12, 31);

/** 0 is Sunday. */
const weekdayOfDayNumber = (dayNumber: number) => mod(dayNumber + 1, 7);

function validateSolarYear(year: number) {
  if (!(year >= 1 && year <= MAX_YEAR)) throw new RangeError(`illegal solar year: ${year}`);
}

function validateSolarMonth(year: number, month: number) {
  if (!(month >= 1 && month <= 12)) throw new RangeError(`illegal solar month: ${month}`);
  validateSolarYear(year);
}

function validateSolarDate(year: number, month: number, day: number) {
  const illegal = () => new RangeError(`illegal solar day: ${year}-${month}-${day}`);
  if (!(day >= 1)) throw illegal();
  if (year === 1582 && month === 10) {
    if ((day > 4 && day < 15) || day > 31) throw illegal();
    return;
  }
  validateSolarMonth(year, month);
  if (day > daysInMonth(year, month)) throw illegal();
}

export function validateSolarTime(hour: number, minute: number, second: number) {
  if (!(hour >= 0 && hour <= 23)) throw new RangeError(`illegal hour: ${hour}`);
  if (!(minute >= 0 && minute <= 59)) throw new RangeError(`illegal minute: ${minute}`);
  if (!(second >= 0 && second <= 59)) throw new RangeError(`illegal second: ${second}`);
}

export class SolarMonth extends CalendarValue {
  private constructor(
    readonly year: number,
    readonly month: number,
  ) {
    super();
  }

  static of(year: number, month: number) {
    validateSolarMonth(year, month);
    return new SolarMonth(year, month);
  }

  get dayCount() {
    return daysInMonth(this.year, this.month);
  }

  get firstDay() {
    return SolarDate.of(this.year, this.month, 1);
  }

  /** All days of the month in order; October 1582 skips ten. */
  get days() {
    return Array.from({ length: this.dayCount }, (_, index) => this.firstDay.addDays(index));
  }

  /** The number of weeks, starting on Monday, that the month overlaps. */
  get weekCount() {
    return Math.ceil((daysAfterMonday(this.firstDay) + this.dayCount) / 7);
  }

  step(months: number) {
    const count = this.year * 12 + this.month - 1 + months;
    return SolarMonth.of(Math.floor(count / 12), mod(count, 12) + 1);
  }

  get yearText() {
    return `${this.year}年`;
  }

  get name() {
    return `${this.month}月`;
  }

  get text() {
    return this.yearText + this.name;
  }
}

export class SolarDate extends CalendarValue {
  private constructor(
    readonly year: number,
    readonly month: number,
    readonly day: number,
    /** The Julian day at noon. */
    readonly dayNumber: number,
  ) {
    super();
  }

  static of(year: number, month: number, day: number) {
    validateSolarDate(year, month, day);
    return new SolarDate(year, month, day, dayNumberOf(year, month, day));
  }

  static ofDayNumber(dayNumber: number) {
    const { year, month, day } = civilOfDayNumber(dayNumber);
    validateSolarYear(year);
    return new SolarDate(year, month, day, dayNumber);
  }

  /** The Julian day at 00:00. */
  get julianDay() {
    return this.dayNumber - 0.5;
  }

  get solarMonth() {
    return SolarMonth.of(this.year, this.month);
  }

  addDays(days: number) {
    return SolarDate.ofDayNumber(this.dayNumber + days);
  }

  /** Positive if this date is later. */
  daysSince(other: SolarDate) {
    return this.dayNumber - other.dayNumber;
  }

  isBefore(other: SolarDate) {
    return this.dayNumber < other.dayNumber;
  }

  /** 0 is Sunday. */
  get weekday() {
    return weekdayOfDayNumber(this.dayNumber);
  }

  /** 日, 一, … 六 */
  get weekdayName() {
    return WEEKDAYS[this.weekday];
  }

  get week() {
    const daysBefore =
      daysAfterMonday(this.solarMonth.firstDay) + this.daysSince(this.solarMonth.firstDay);
    return SolarWeek.of(this.year, this.month, Math.floor(daysBefore / 7));
  }

  /** Counted from 1. Weeks start on Monday, and the first one contains January 1. */
  get weekOfYear() {
    const newYear = SolarDate.of(this.year, 1, 1);
    return Math.floor((daysAfterMonday(newYear) + this.daysSince(newYear)) / 7) + 1;
  }

  get dayName() {
    return `${this.day}日`;
  }

  get text() {
    return `${this.year}年${this.month}月${this.dayName}`;
  }
}

/** A week of a month, with an index from 0. Weeks start on Monday. */
export class SolarWeek extends CalendarValue {
  private constructor(
    readonly year: number,
    readonly month: number,
    readonly index: number,
  ) {
    super();
  }

  static of(year: number, month: number, index: number) {
    if (!(index >= 0 && index <= 5)) throw new RangeError(`illegal week index: ${index}`);
    const solarMonth = SolarMonth.of(year, month);
    if (index >= solarMonth.weekCount) {
      throw new RangeError(`illegal solar week index: ${index} in month: ${solarMonth.text}`);
    }
    return new SolarWeek(year, month, index);
  }

  get name() {
    return WEEK_NAMES[this.index];
  }

  get text() {
    return `${this.year}年${this.month}月${this.name}`;
  }
}

const daysAfterMonday = (date: SolarDate) => mod(date.weekday - 1, 7);
