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
 * Reads year, month, day and, where they are there, hour, minute and second, with or without characters between them.
 * Gives a message instead when they name no moment of the calendar.
 */
export function readTypedMoment(text: string, calendar: 'solar' | 'lunar'): TypedMoment | string {
  const [year, month, day, hour, minute, second] = typedNumbers(text);
  if (day === undefined) return TYPED_FORM;
  if (year < 1 || month < 1 || month > 12 || day < 1) return WRONG_DATE;
  if (hour !== undefined && hour > 23) return '小时范围 0-23';
  if (minute !== undefined && minute > 59) return '分钟范围 0-59';
  if (second !== undefined && second > 59) return '秒范围 0-59';
  const missing = calendar === 'solar' ? missingSolarDay(year, month, day) : missingLunarDay(year, month, day);
  return missing ?? { year, month, day, hour, minute, second };
}

/** 4 digits of the year, then pairs; between other characters one digit does, too. */
function typedNumbers(text: string): number[] {
  const [first = '', ...rest] = text.normalize('NFKC').match(/\d+/g) ?? [];
  const pairs = (digits: string) => digits.match(/\d\d/g) ?? [];
  if (first.length < 4) return [];
  const others = rest.flatMap((digits) => (digits.length === 1 ? digits : pairs(digits)));
  return [first.slice(0, 4), ...pairs(first.slice(4)), ...others].map(Number);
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
