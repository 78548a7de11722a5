import type { LocalDateTime } from '../core/local_date_time';

/** First and last day of summer time in China as month and day, 412 for 12 April. */
const SUMMER_TIME: Readonly<Record<number, readonly [number, number]>> = {
  1986: [504, 914],
  1987: [412, 913],
  1988: [417, 911],
  1989: [416, 917],
  1990: [415, 916],
  1991: [414, 915],
};

/** Takes a clock time in China's summer time back to standard time. */
export function applyDaylightSaving(moment: LocalDateTime, enabled: boolean): LocalDateTime {
  const span = SUMMER_TIME[moment.year];
  const day = moment.month * 100 + moment.day;
  return enabled && span && day >= span[0] && day <= span[1] ? moment.plusMinutes(-60) : moment;
}
