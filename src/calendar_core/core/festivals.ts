import type { SolarDate } from './civil';
import { LUNAR_DAY_NAMES, LunarDate } from './lunar';
import { dayPillar } from './pillars';
import { SolarTerm } from './solar_term';

const SOLAR_FESTIVALS = [
  { name: '元旦', month: 1, day: 1, from: 1950 },
  { name: '妇女节', month: 3, day: 8, from: 1950 },
  { name: '植树节', month: 3, day: 12, from: 1979 },
  { name: '劳动节', month: 5, day: 1, from: 1950 },
  { name: '青年节', month: 5, day: 4, from: 1950 },
  { name: '儿童节', month: 6, day: 1, from: 1950 },
  { name: '建党节', month: 7, day: 1, from: 1941 },
  { name: '建军节', month: 8, day: 1, from: 1933 },
  { name: '教师节', month: 9, day: 10, from: 1985 },
  { name: '国庆节', month: 10, day: 1, from: 1950 },
];

const LUNAR_FESTIVALS = [
  { name: '春节', month: 1, day: 1 },
  { name: '元宵节', month: 1, day: 15 },
  { name: '龙头节', month: 2, day: 2 },
  { name: '上巳节', month: 3, day: 3 },
  { name: '端午节', month: 5, day: 5 },
  { name: '七夕节', month: 7, day: 7 },
  { name: '中元节', month: 7, day: 15 },
  { name: '中秋节', month: 8, day: 15 },
  { name: '重阳节', month: 9, day: 9 },
  { name: '腊八节', month: 12, day: 8 },
];

const TERM_FESTIVALS: Readonly<Record<string, string>> = { 清明: '清明节', 冬至: '冬至节' };

const solarFestival = ({ year, month, day }: SolarDate) =>
  SOLAR_FESTIVALS.find((each) => each.month === month && each.day === day && year >= each.from)?.name;

/** A leap month has no festivals but the last evening of the year. */
export const lunarFestival = (date: LunarDate) =>
  traditionalFestival(date) ??
  TERM_FESTIVALS[SolarTerm.beginningOn(date.toSolarDate())?.name ?? ''] ??
  newYearsEve(date);

const traditionalFestival = ({ month, day }: LunarDate) =>
  LUNAR_FESTIVALS.find((each) => each.month === month && each.day === day)?.name;

const newYearsEve = (date: LunarDate) =>
  date.dayNumber + 1 === date.lunarMonth.lunarYear.nextYearDayNumber ? '除夕' : undefined;

/** 2024年1月1日 元旦 */
export const festivalText = (date: SolarDate | LunarDate, name: string) => `${date.text} ${name}`;

/** What a month grid shows for a day. */
export interface CalendarDayInfo {
  /** The pillar of the day. */
  ganzhiName: string;
  /** Festival, solar term or lunar day. */
  label: string;
  /** What the label is, for its colour; 初一 and 十五 are "moon". */
  labelKind: 'lunar festival' | 'solar festival' | 'term' | 'moon' | 'day';
  /** The solar term that begins on the day, also when a festival takes its place as the label. */
  term?: SolarTerm;
}

export function calendarDayInfo(date: SolarDate): CalendarDayInfo {
  const lunar = LunarDate.ofSolarDate(date);
  const term = SolarTerm.beginningOn(date);
  return { ganzhiName: dayPillar(date).name, term, ...dayLabel(date, lunar, term) };
}

/** 清明 and 冬至 go by their own names. */
function dayLabel(date: SolarDate, lunar: LunarDate, term?: SolarTerm): Pick<CalendarDayInfo, 'label' | 'labelKind'> {
  const traditional = traditionalFestival(lunar) ?? newYearsEve(lunar);
  if (traditional) return { label: traditional, labelKind: 'lunar festival' };
  const modern = solarFestival(date);
  if (modern) return { label: modern, labelKind: 'solar festival' };
  if (term) return { label: term.name, labelKind: 'term' };
  return { label: LUNAR_DAY_NAMES[lunar.day - 1], labelKind: lunar.day === 1 || lunar.day === 15 ? 'moon' : 'day' };
}
