import type { SolarDate } from '../core/solar_date';
import { SolarTerm } from '../core/solar_term';
import { CalendarEvent } from './calendar_event';

/** A day of a named period, counted from 1. */
export interface PeriodDay {
  name: string;
  day: number;
}

/** 初伏第1天 */
export const periodDayText = ({ name, day }: PeriodDay) => `${name}第${day}天`;

/** 三伏 in reverse order. They begin on 庚 days after 夏至 and 立秋. */
const DOG_DAYS = [
  { name: '末伏', begins: CalendarEvent.ofTermAndStem(15, 0, '庚') },
  { name: '中伏', begins: CalendarEvent.ofTermAndStem(12, 30, '庚') },
  { name: '初伏', begins: CalendarEvent.ofTermAndStem(12, 20, '庚') },
];

/** 三伏, the hottest weeks. The last one has ten days. */
export function dogDay(date: SolarDate): PeriodDay | undefined {
  const days = DOG_DAYS.map(({ name, begins }) => ({
    name,
    day: date.daysSince(begins.dateIn(date.year)!) + 1,
  }));
  return days[0].day > 10 ? undefined : days.find(({ day }) => day > 0);
}

/** 数九: nine times nine days from 冬至 on. */
export function nineNinesDay(date: SolarDate): PeriodDay | undefined {
  const daysSince = (year: number) => date.dayNumber - SolarTerm.named(year, '冬至').dayNumber;
  let days = daysSince(date.year + 1);
  if (days < 0) days = daysSince(date.year);
  if (days >= 81) return undefined;
  return { name: `${'一二三四五六七八九'[Math.floor(days / 9)]}九`, day: (days % 9) + 1 };
}

/** 立春第3天 */
export function dayOfTerm(date: SolarDate): PeriodDay {
  const term = SolarTerm.onDate(date);
  return { name: term.name, day: date.dayNumber - term.dayNumber + 1 };
}
