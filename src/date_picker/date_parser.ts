import { BRANCHES, EarthlyBranch, STEMS } from '../calendar_core/core/cycle';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import {
  LUNAR_DAY_NAMES,
  LUNAR_MONTH_NAMES,
  LunarDate,
  LunarYear,
} from '../calendar_core/core/lunar_date';
import { MAX_DAY_NUMBER, SolarDate, SolarMonth } from '../calendar_core/core/solar_date';
import {
  type CalendarType,
  type DateTimePhrases,
  type DayPhrase,
  type DoubleHour,
  parsePhrases,
} from './date_phrases';

export interface ParsedDateTime {
  date: SolarDate;
  /** Undefined parts of the time keep their current value. */
  hour?: number;
  minute?: number;
  second?: number;
  /** Explains that the month ends before that day. */
  note?: string;
}

export const FORMAT_MESSAGE = '格式：年月日(时分秒)，如 20250410 或 202504101230';
export const MISSING_YEAR_MESSAGE = '请写出四位数的年份，如 1990年5月3日';
/** Four pillars like 庚午 辛巳 乙酉 庚辰, which several moments share. */
const PILLARS_PATTERN = new RegExp(`([${STEMS.join('')}][${BRANCHES.join('')}].{0,3}){4}`);
const INVALID_DATE_MESSAGE = '日期格式错误';
const AMBIGUOUS_DAY_MESSAGE = '子时分属两天，请写 0:30 或 23:30';
/** More than enough for a birth, including the text around it. */
const MAX_TEXT_LENGTH = 500;

/** Invalid input. The message is shown to the user. */
class ParseError extends Error {}

/**
 * Parses a date with an optional time, as users type and paste them. Returns an error message if
 * they aren't a valid moment.
 *
 * `date_tokenizer.ts` splits a text into known words, `date_phrases.ts` finds phrases in them, and
 * this file resolves the phrases to a moment.
 */
export function parseDateTime(text: string, calendar: CalendarType): ParsedDateTime | string {
  if (text.length > MAX_TEXT_LENGTH) return FORMAT_MESSAGE;
  try {
    return parseIsoDateTime(text.trim()) ?? momentOf(text, calendar);
  } catch (error) {
    if (error instanceof ParseError) return error.message;
    throw error;
  }
}

/**
 * Like `parseDateTime`, but for looking up future days: 八月十五 without a year is the next one.
 */
export function parseUpcomingDate(text: string, calendar: CalendarType): ParsedDateTime | string {
  const parsed = parseDateTime(text, calendar);
  // 大年初一 has no year.
  if (parsed !== MISSING_YEAR_MESSAGE || /年(?!初)/.test(text)) return parsed;
  const { date: today } = LocalDateTime.nowOnDevice();
  const candidates = [-1, 0, 1].map((years) =>
    parseDateTime(`${today.year + years}年${text}`, calendar),
  );
  return (
    candidates.find(
      (candidate) => typeof candidate === 'object' && candidate.date.daysSince(today) >= 0,
    ) ?? MISSING_YEAR_MESSAGE
  );
}

/** Converts times with a UTC offset, such as 2025-04-10T12:30:00Z, to China time. */
function parseIsoDateTime(text: string): ParsedDateTime | undefined {
  const time =
    /(\dT\d|:\d\d:\d\d).*(Z|[+-]\d\d:?\d\d)$/i.test(text) && LocalDateTime.tryParse(text);
  return time
    ? { date: time.date, hour: time.hour, minute: time.minute, second: time.second }
    : undefined;
}

function momentOf(text: string, calendar: CalendarType): ParsedDateTime {
  const phrases = parsePhrases(text);
  const { days, ambiguousText } = phrases;
  if (!days.length) {
    throw new ParseError(PILLARS_PATTERN.test(text) ? '四柱请在“干支”中选择' : FORMAT_MESSAGE);
  }
  if (ambiguousText) throw new ParseError(`无法识别“${ambiguousText}”，请写成 2025年4月10日 15:20`);
  const day = days.find(({ year }) => year !== undefined);
  if (!day) throw new ParseError(MISSING_YEAR_MESSAGE);
  const others = days.filter((each) => each !== day);
  const resolved = resolveDay(day, others, calendar);
  const time = resolveTime(phrases);
  if (time.hour !== 24) return { ...resolved, ...time };
  return { ...resolved, date: dayAfter(resolved.date), hour: 0, minute: 0, second: 0 };
}

function dayAfter(date: SolarDate) {
  if (date.dayNumber === MAX_DAY_NUMBER) throw new ParseError(INVALID_DATE_MESSAGE);
  return date.addDays(1);
}

/** Resolves a day. If it is given in both calendars, the two must match. */
function resolveDay(day: DayPhrase, others: readonly DayPhrase[], calendar: CalendarType) {
  const besideLunar = others.some(({ calendars }) => calendars.includes('lunar'));
  const resolved = dateOf(day, day.year!, besideLunar ? 'solar' : calendar);
  for (const other of others) {
    const isLunar = other.calendars.includes('lunar');
    const { year } = isLunar ? LunarDate.ofSolarDate(resolved.date) : resolved.date;
    if (dateOf(other, other.year ?? year, 'solar').date.daysSince(resolved.date) !== 0) {
      throw new ParseError('其中有两个不同的日期，请只写一个');
    }
  }
  return resolved;
}

function dateOf(
  { month, isLeapMonth, day, calendars }: DayPhrase,
  year: number,
  defaultCalendar: CalendarType,
) {
  if (calendars.length > 1) throw new ParseError('请只写公历或农历');
  if (year < 1 || month < 1 || month > 12 || day < 1) throw new ParseError(INVALID_DATE_MESSAGE);
  const isLunar = (calendars[0] ?? defaultCalendar) === 'lunar';
  return isLunar ? lunarDay(year, isLeapMonth ? -month : month, day) : solarDay(year, month, day);
}

/** Accepts 31 for the end of any month, as users write it. */
function solarDay(year: number, month: number, day: number) {
  const { days } = SolarMonth.of(year, month);
  const date = days.find((each) => each.day === day);
  if (date) return { date };
  const last = days.at(-1)!;
  const message = `${year}年${month}月没有${day}日`;
  if (day < last.day || day > 31) throw new ParseError(message);
  return { date: last, note: `${message}，已改为${last.day}日` };
}

function lunarDay(year: number, signedMonth: number, day: number) {
  const month = LunarYear.of(year).months.find((each) => each.signedMonth === signedMonth);
  const name = `${signedMonth < 0 ? '闰' : ''}${LUNAR_MONTH_NAMES[Math.abs(signedMonth) - 1]}`;
  if (!month) throw new ParseError(`农历${year}年没有${name}`);
  const existing = Math.min(day, month.dayCount);
  const message = `农历${year}年${name}没有${LUNAR_DAY_NAMES[day - 1] ?? `${day}日`}`;
  if (day > 30) throw new ParseError(message);
  const dayNumber = month.firstDayNumber + existing - 1;
  if (dayNumber > MAX_DAY_NUMBER) throw new ParseError(INVALID_DATE_MESSAGE);
  const date = SolarDate.ofDayNumber(dayNumber);
  return existing === day
    ? { date }
    : { date, note: `${message}，已改为${LUNAR_DAY_NAMES[existing - 1]}` };
}

function resolveTime(phrases: DateTimePhrases) {
  const { clock, partOfDay, doubleHour, range, hasUnit } = phrases;
  const [hour, minute, second] = clock;
  // 24:00, but not 24 as the start of 2430.
  const isEndOfDay = hour === 24 && !minute && !second && (hasUnit || minute === 0);
  if (hour > 23 && !isEndOfDay) throw new ParseError('小时范围 0-23');
  if (minute > 59) throw new ParseError('分钟范围 0-59');
  if (second > 59) throw new ParseError('秒范围 0-59');
  if (range && EarthlyBranch.ofHour(range.from) !== doubleHour?.branch) {
    throw new ParseError(`“${range.text}”是一段时间，请写出时刻，如 8:15`);
  }
  if (hour === undefined) return resolveTimeWord(phrases);
  const rest = hasUnit || partOfDay || doubleHour ? 0 : undefined;
  return { hour: resolveHour(hour, phrases), minute: minute ?? rest, second: second ?? rest };
}

/**
 * Converts 下午3点 and 申时3点 to 15. Throws if the part of the day fits two hours or none:
 * 上午12:30 is after midnight for devices and after noon for people, and 晚上12点 ends a day or
 * begins one.
 */
function resolveHour(hour: number, { partOfDay, doubleHour }: DateTimePhrases) {
  const lastOnDial = partOfDay ? 12 : 11;
  const isOnDial = (partOfDay || doubleHour) && hour > 0 && hour <= lastOnDial;
  const hours = isOnDial ? [hour % 12, (hour % 12) + 12] : [hour];
  const inPart = partOfDay ? hours.filter(partOfDay.has) : hours;
  const [resolved, another] = doubleHour
    ? inPart.filter((each) => isInDoubleHour(doubleHour, each))
    : inPart;
  if (!inPart.length || another !== undefined) {
    throw new ParseError(`“${partOfDay!.word}${hour}点”不明确，请用 24 小时制，如 15:20`);
  }
  if (hour === 12 && doubleHour?.branch.index === 0) throw new ParseError(AMBIGUOUS_DAY_MESSAGE);
  if (resolved === undefined) {
    throw new ParseError(`${hour}点不在${doubleHour!.half}${doubleHour!.branch.name}时`);
  }
  return resolved;
}

/** 子 starts late in a day and ends early in the next. */
function isInDoubleHour({ branch, half }: DoubleHour, hour: number) {
  if (EarthlyBranch.ofHour(hour) !== branch) return false;
  const isHalfOfZi = branch.index === 0 && half !== '';
  return !isHalfOfZi || (half === '早') === (hour === 0);
}

/**
 * Returns 12:00 for 正午, and the middle of a double hour or the given quarters after its start. 子
 * is in two days.
 */
function resolveTimeWord({ partOfDay, doubleHour }: DateTimePhrases) {
  if (doubleHour) {
    const { branch, half, minutes = 60 } = doubleHour;
    if (branch.index > 0) {
      return {
        hour: 2 * branch.index - 1 + Math.floor(minutes / 60),
        minute: minutes % 60,
        second: 0,
      };
    }
    if (half && !doubleHour.minutes) return { hour: half === '早' ? 0 : 23, minute: 0, second: 0 };
    throw new ParseError(AMBIGUOUS_DAY_MESSAGE);
  }
  if (!partOfDay) return {};
  if (/正午|中午/.test(partOfDay.word)) return { hour: 12, minute: 0, second: 0 };
  throw new ParseError(`请写出${partOfDay.word}几点`);
}
