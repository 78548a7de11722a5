import { SolarMonth } from '../calendar_core/core/civil';
import { LUNAR_DAY_NAMES, LunarMonth } from '../calendar_core/core/lunar';
import { LAST_DAY } from './pillar_times';

export interface TypedMoment {
  year: number;
  month: number;
  day: number;
  hour?: number;
  minute?: number;
  second?: number;
}

export const TYPED_FORM = '格式：年月日(时分秒)，如 20250410 或 202504101230';
const WRONG_DATE = '日期格式错误';

/**
 * Reads digits as year, month, day and, where they are there, hour, minute and second; other characters don't count.
 * Gives a message instead when they name no moment of the calendar.
 */
export function readTypedMoment(text: string, calendar: 'solar' | 'lunar'): TypedMoment | string {
  const digits = text.replace(/[^0-9]/g, '');
  if (digits.length < 8) return TYPED_FORM;
  const part = (from: number) => (digits.length >= from + 2 ? Number(digits.slice(from, from + 2)) : undefined);
  const [year, month, day] = [Number(digits.slice(0, 4)), part(4)!, part(6)!];
  const [hour, minute, second] = [part(8), part(10), part(12)];
  if (year < 1 || month < 1 || month > 12 || day < 1) return WRONG_DATE;
  if (hour !== undefined && hour > 23) return '小时范围 0-23';
  if (minute !== undefined && minute > 59) return '分钟范围 0-59';
  if (second !== undefined && second > 59) return '秒范围 0-59';
  const missing = calendar === 'solar' ? missingSolarDay(year, month, day) : missingLunarDay(year, month, day);
  return missing ?? { year, month, day, hour, minute, second };
}

function missingSolarDay(year: number, month: number, day: number) {
  const exists = SolarMonth.of(year, month).days.some((date) => date.day === day);
  return exists ? undefined : `${year}年${month}月没有${day}日`;
}

function missingLunarDay(year: number, month: number, day: number) {
  const { name, dayCount, firstDayNumber } = LunarMonth.of(year, month);
  if (day > dayCount) return `农历${year}年${name}没有${LUNAR_DAY_NAMES[day - 1] ?? `${day}日`}`;
  return firstDayNumber + day - 1 > LAST_DAY ? WRONG_DATE : undefined;
}
