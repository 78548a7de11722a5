import { daysInMonth, type SolarDate } from '../core/civil';
import { newYearsEve, stateFestival, termFestival } from '../core/festivals';
import { LunarDate } from '../core/lunar';
import { mod } from '../core/numbers';
import { dayPillar } from '../core/pillars';
import { SolarTerm } from '../core/solar_term';
import {
  lunarFestivalTable,
  lunarOtherDayTable,
  solarFestivalTable,
  solarOtherDayTable,
  solarWeekFestivalTable,
} from '../data/festivals';
import type { AlmanacLunarDate } from './lunar_date';

/** Returns the lunar festivals of a day. The lists of this file must include every festival in month grids. */
export function lunarFestivals(date: AlmanacLunarDate) {
  const { date: solar } = date.solar;
  return compact(lunarFestivalTable[date.festivalKey], termFestival(solar), newYearsEve(LunarDate.ofSolarDate(solar)));
}

/** Returns minor lunar days and those that are counted from a solar term. */
export function otherLunarDays(date: AlmanacLunarDate) {
  const { year, dayNumber } = date.solar.date;
  const dayOf = (term: string) => SolarTerm.named(year, term).dayNumber;
  return [
    ...(lunarOtherDayTable[date.festivalKey] ?? []),
    ...compact(
      dayNumber === dayOf('清明') - 1 && '寒食节',
      dayNumber === fifthEarthDay(dayOf('立春')) && '春社',
      dayNumber === fifthEarthDay(dayOf('立秋')) && '秋社',
    ),
  ];
}

/** Returns the solar festivals of a day, including those on a weekday such as the second Sunday of May. */
export function solarFestivals(date: SolarDate) {
  const inWeek = (week: number) => solarWeekFestivalTable[`${date.month}-${week}-${date.weekday}`];
  const isInLastWeek = date.day + 7 > daysInMonth(date.year, date.month);
  return compact(
    stateFestival(date)?.replace(/^元旦$/, '元旦节'),
    solarFestivalTable[`${date.month}-${date.day}`],
    inWeek(Math.ceil(date.day / 7)),
    isInLastWeek && inWeek(0),
  );
}

/** Memorial days and observances of the solar calendar. */
export function otherSolarDays(date: SolarDate) {
  return solarOtherDayTable[`${date.month}-${date.day}`] ?? [];
}

/** Returns the fifth 戊 day from a day on, inclusive. */
const fifthEarthDay = (dayNumber: number) => dayNumber + mod(4 - dayPillar({ dayNumber }).stem.index, 10) + 40;

function compact(...names: (string | false | undefined)[]) {
  return names.filter((name): name is string => !!name);
}
