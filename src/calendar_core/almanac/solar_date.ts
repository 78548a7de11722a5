import { CalendarValue } from '../core/calendar_value';
import { civilOfDayNumber, dayNumberOf, daysInMonth, weekdayOfDayNumber } from '../core/civil';
import type { LocalDateTime } from '../core/local_date_time';
import { mod, round, twoDigits } from '../core/numbers';

const DAY_SECONDS = 86400;

/** A solar date with its time, of any year. What doesn't exist is refused in the almanac's own words. */
export class AlmanacSolarDate extends CalendarValue {
  /** The Julian day at noon. */
  readonly dayNumber: number;

  private constructor(
    readonly year: number,
    readonly month: number,
    readonly day: number,
    readonly hour: number,
    readonly minute: number,
    readonly second: number,
  ) {
    super();
    this.dayNumber = dayNumberOf(year, month, day);
  }

  static of(year: number, month: number, day: number, hour = 0, minute = 0, second = 0) {
    refuseWrongDate(year, month, day);
    if (!(hour >= 0 && hour <= 23)) throw new RangeError(`wrong hour ${hour}`);
    if (!(minute >= 0 && minute <= 59)) throw new RangeError(`wrong minute ${minute}`);
    if (!(second >= 0 && second <= 59)) throw new RangeError(`wrong second ${second}`);
    return new AlmanacSolarDate(year, month, day, hour, minute, second);
  }

  static ofTime(time: LocalDateTime) {
    return AlmanacSolarDate.of(time.year, time.month, time.day, time.hour, time.minute, time.second);
  }

  /** The date and time of a Julian day, to the nearest second. */
  static ofJulianDay(julianDay: number) {
    const dayNumber = Math.floor(julianDay + 0.5);
    return AlmanacSolarDate.atSecond(dayNumber, round((julianDay + 0.5 - dayNumber) * DAY_SECONDS));
  }

  private static atSecond(dayNumber: number, secondOfDay: number) {
    const { year, month, day } = civilOfDayNumber(dayNumber + Math.floor(secondOfDay / DAY_SECONDS));
    const minutes = Math.floor(mod(secondOfDay, DAY_SECONDS) / 60);
    return new AlmanacSolarDate(year, month, day, Math.floor(minutes / 60), minutes % 60, secondOfDay % 60);
  }

  get secondOfDay() {
    return this.hour * 3600 + this.minute * 60 + this.second;
  }

  get julianDay() {
    return this.dayNumber - 0.5 + this.secondOfDay / DAY_SECONDS;
  }

  /** 0 is Sunday. */
  get weekday() {
    return weekdayOfDayNumber(this.dayNumber);
  }

  /** The time of day stays. */
  addDays(days: number) {
    return AlmanacSolarDate.atSecond(this.dayNumber + days, this.secondOfDay);
  }

  /** Calendar days from the other date to this one. */
  daysSince(other: AlmanacSolarDate) {
    return this.dayNumber - other.dayNumber;
  }

  isSameDay(other: AlmanacSolarDate) {
    return this.dayNumber === other.dayNumber;
  }

  isBefore(other: AlmanacSolarDate) {
    return this.daysSince(other) < 0 || (this.isSameDay(other) && this.secondOfDay < other.secondOfDay);
  }

  /** 2024-02-04 */
  get dateText() {
    return `${String(this.year).padStart(4, '0')}-${twoDigits(this.month)}-${twoDigits(this.day)}`;
  }

  /** 2024-02-04 16:27:00 */
  get timeText() {
    return `${this.dateText} ${[this.hour, this.minute, this.second].map(twoDigits).join(':')}`;
  }

  get text() {
    return this.dateText;
  }
}

function refuseWrongDate(year: number, month: number, day: number) {
  const isGapMonth = year === 1582 && month === 10;
  if (isGapMonth && day >= 5 && day <= 14) throw new RangeError(`wrong solar year ${year} month ${month} day ${day}`);
  if (!(month >= 1 && month <= 12)) throw new RangeError(`wrong month ${month}`);
  if (!(day >= 1)) throw new RangeError(`wrong day ${day}`);
  const lastDay = isGapMonth ? 31 : daysInMonth(year, month);
  if (day > lastDay) throw new RangeError(`only ${daysInMonth(year, month)} days in solar year ${year} month ${month}`);
}
