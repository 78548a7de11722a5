import { twoDigits } from '../core/numbers';
import { civilOfDayNumber } from '../core/solar_date';
import { J2000 } from './coordinates';

/**
 * Formats days since J2000.0 as "2024-02-10 08:05:00", rounded to the second. Works for any year.
 */
export function dateTimeText(days: number): string {
  const seconds = Math.round((days + 0.5) * 86400);
  const dayNumber = Math.floor(seconds / 86400);
  const { year, month, day } = civilOfDayNumber(dayNumber + J2000);
  const rest = seconds - dayNumber * 86400;
  const time = [Math.floor(rest / 3600), Math.floor(rest / 60) % 60, rest % 60]
    .map(twoDigits)
    .join(':');
  return `${String(year).padStart(4, '0')}-${twoDigits(month)}-${twoDigits(day)} ${time}`;
}
