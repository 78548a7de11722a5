import type { SolarDate } from '../core/civil';
import { mod } from '../core/numbers';
import { dayPillar } from '../core/pillars';
import { SolarTerm } from '../core/solar_term';

/** A day of a named stretch of days, counted from 1. */
export interface PeriodDay {
  name: string;
  day: number;
}

const GENG = 6; // the stem 庚

/** 三伏: the hottest weeks, counted by 庚 days from 夏至 and 立秋. */
export function dogDay(date: SolarDate): PeriodDay | undefined {
  const afterSolstice = firstDayWithStem(SolarTerm.named(date.year, '夏至').solarDate.addDays(20), GENG);
  const afterAutumn = firstDayWithStem(SolarTerm.named(date.year, '立秋').solarDate, GENG);
  const periods = [
    { name: '末伏', start: afterAutumn },
    { name: '中伏', start: afterSolstice.addDays(10) },
    { name: '初伏', start: afterSolstice },
  ];
  const period = periods.find(({ start }) => !date.isBefore(start));
  if (!period || date.daysSince(afterAutumn) >= 10) return undefined;
  return { name: period.name, day: date.daysSince(period.start) + 1 };
}

/** 数九: nine times nine days from 冬至 on. */
export function nineNinesDay(date: SolarDate): PeriodDay | undefined {
  const daysSince = (year: number) => date.dayNumber - SolarTerm.named(year, '冬至').dayNumber;
  const days = daysSince(date.year + 1) >= 0 ? daysSince(date.year + 1) : daysSince(date.year);
  if (days >= 81) return undefined;
  return { name: `${'一二三四五六七八九'[Math.floor(days / 9)]}九`, day: (days % 9) + 1 };
}

/** The date itself when it has the stem. */
function firstDayWithStem(from: SolarDate, stem: number) {
  return from.addDays(mod(stem - dayPillar(from).stem.index, 10));
}
