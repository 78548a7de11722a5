import { LocalDateTime } from '../core/local_date_time';
import { daysInMonth } from '../core/solar_date';

/**
 * A date of the almanac is a normal date; only the messages for invalid ones are the almanac's own.
 */
export type AlmanacSolarDate = LocalDateTime;

export const AlmanacSolarDate = {
  of(year: number, month: number, day: number, hour = 0, minute = 0, second = 0): AlmanacSolarDate {
    validateDate(year, month, day);
    if (!(hour >= 0 && hour <= 23)) throw new RangeError(`wrong hour ${hour}`);
    if (!(minute >= 0 && minute <= 59)) throw new RangeError(`wrong minute ${minute}`);
    if (!(second >= 0 && second <= 59)) throw new RangeError(`wrong second ${second}`);
    return LocalDateTime.of(year, month, day, hour, minute, second);
  },

  ofJulianDay: LocalDateTime.ofJulianDay,

  /** 0712-02-12 08:05:00 */
  text: (date: AlmanacSolarDate) => date.toIso().slice(0, 19).replace('T', ' '),

  /** 0712-02-12 */
  dateText: (date: AlmanacSolarDate) => date.toIso().slice(0, 10),
};

function validateDate(year: number, month: number, day: number) {
  const isGapMonth = year === 1582 && month === 10;
  if (isGapMonth && day >= 5 && day <= 14) {
    throw new RangeError(`wrong solar year ${year} month ${month} day ${day}`);
  }
  if (!(month >= 1 && month <= 12)) throw new RangeError(`wrong month ${month}`);
  if (!(day >= 1)) throw new RangeError(`wrong day ${day}`);
  const lastDay = isGapMonth ? 31 : daysInMonth(year, month);
  if (day > lastDay) {
    throw new RangeError(
      `only ${daysInMonth(year, month)} days in solar year ${year} month ${month}`,
    );
  }
}
