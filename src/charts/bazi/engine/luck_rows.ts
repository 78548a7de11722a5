import { Ganzhi } from '../../../calendar_core/core/cycle';
import { jieInForceAt } from '../../../calendar_core/core/luck';
import { LunarDate } from '../../../calendar_core/core/lunar_date';
import { dayPillar, FourPillars, monthPillarOfTerm } from '../../../calendar_core/core/pillars';
import { MAX_DAY_NUMBER, MAX_YEAR } from '../../../calendar_core/core/solar_date';
import { SolarTerm } from '../../../calendar_core/core/solar_term';
import { tenGodOfBranch } from './chart';
import type { BaziChart, DayRow, DecadeRow, LuckRow, MonthRow, YearRow } from './model';

const DECADES = 10;

function luckRow({ pillars }: BaziChart, pillar: Ganzhi): LuckRow {
  const dayStem = pillars.dayPillar.stem;
  return {
    pillar,
    stemGod: dayStem.tenGodOf(pillar.stem),
    branchGod: tenGodOfBranch(dayStem, pillar.branch),
  };
}

// No period extends beyond the last year of the calendar.

/** 大运 */
export function decadeRows(chart: BaziChart): DecadeRow[] {
  const decades = Array.from({ length: DECADES }, (_, index) => chart.luck.decade(index));
  return decades
    .filter(({ startYear }) => startYear <= MAX_YEAR)
    .map(({ pillar, startAge, startYear }) => ({ ...luckRow(chart, pillar), startAge, startYear }));
}

/** 流年 of a decade. */
export const decadeYears = (chart: BaziChart, { startYear, startAge }: DecadeRow) =>
  yearRows(chart, startYear, startAge, 10);

/** 流年 before the first decade, each with its 小运; empty if luck starts in the year of birth. */
export const childhoodYears = (chart: BaziChart): YearRow[] =>
  yearRows(chart, chart.luck.birthYear, 1, chart.luck.startAge - 1).map((row) => ({
    ...row,
    smallLuck: luckRow(chart, chart.luck.smallLuck(row.age)),
  }));

const yearRows = (
  chart: BaziChart,
  firstYear: number,
  firstAge: number,
  length: number,
): YearRow[] =>
  Array.from({ length: Math.min(length, MAX_YEAR + 1 - firstYear) }, (_, i) => ({
    ...luckRow(chart, Ganzhi.ofYearNumber(firstYear + i)),
    year: firstYear + i,
    age: firstAge + i,
  }));

/** 流月 of a year, from 立春 to the 小寒 of the next year. */
export function monthRows(chart: BaziChart, year: number): MonthRow[] {
  const spring = SolarTerm.named(year, '立春');
  return Array.from({ length: 12 }, (_, i) => {
    const term = spring.step(2 * i);
    return { ...luckRow(chart, monthPillarOfTerm(term)), term, date: term.solarDate };
  });
}

/** 流日 of a month, up to the day before the next 节. */
export function dayRows(chart: BaziChart, { term, date }: MonthRow): DayRow[] {
  const nextMonth = Math.min(term.step(2).dayNumber, MAX_DAY_NUMBER + 1);
  return Array.from({ length: nextMonth - term.dayNumber }, (_, i) => {
    const day = date.addDays(i);
    return {
      ...luckRow(chart, dayPillar(day)),
      lunarDay: LunarDate.ofSolarDate(day).dayName,
      date: day,
    };
  });
}

/** 起运：出生后3年12天40分起运 */
export function luckStartText({ luck }: BaziChart) {
  const { years, months, days, hours, minutes } = luck.offset;
  const part = (value: number, unit: string) => (value > 0 ? value + unit : '');
  const text =
    part(years, '年') +
    part(months, '月') +
    part(days, '天') +
    part(hours, '时') +
    part(minutes, '分');
  return `起运：出生后${text}起运`;
}

/**
 * 交运：逢乙、庚年 立春后21天交大运. All decades begin in years of one stem; the other is that of
 * the year halfway between.
 */
export function luckChangeText({ luck }: BaziChart) {
  const { stem } = FourPillars.of(luck.start).yearPillar;
  const jie = jieInForceAt(luck.start);
  const days = luck.start.date.daysSince(jie.time.date);
  return `交运：逢${stem.name}、${stem.step(5).name}年 ${jie.name}后${days}天交大运`;
}
