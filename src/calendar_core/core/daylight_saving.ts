import type { LocalDateTime } from './local_date_time';

/**
 * First and last day of daylight saving time in China as month and day, 412 for April 12. Clocks
 * changed at 02:00 on both.
 */
const SUMMER_TIME: Readonly<Record<number, readonly [number, number]>> = {
  1986: [504, 914],
  1987: [412, 913],
  1988: [417, 911],
  1989: [416, 917],
  1990: [415, 916],
  1991: [414, 915],
};
const CHANGE_HOUR = 2;

/** Converts a clock time in China's daylight saving time to standard time. */
export function applyDaylightSaving(moment: LocalDateTime, enabled: boolean): LocalDateTime {
  const { year, month, day, hour: hourOfDay } = moment.clockTime;
  const span = SUMMER_TIME[year];
  if (!enabled || !span) return moment;
  const [begin, end] = span.map((day) => day * 100 + CHANGE_HOUR);
  const hour = (month * 100 + day) * 100 + hourOfDay;
  return hour >= begin && hour < end ? moment.plusMinutes(-60) : moment;
}

export const isDaylightSavingTime = (moment: LocalDateTime) =>
  !applyDaylightSaving(moment, true).equals(moment);
