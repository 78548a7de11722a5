import { daysInMonth } from '../core/civil';
import { mod } from '../core/numbers';
import {
  lunarFestivalTable,
  lunarOtherDayTable,
  solarFestivalTable,
  solarOtherDayTable,
  solarWeekFestivalTable,
} from '../data/festivals';
import { AlmanacLunarDate } from './lunar_date';
import type { AlmanacSolarDate } from './solar_date';

/** The festivals of the lunar calendar on a day, 除夕 being the last day of the year. */
export function lunarFestivals(date: AlmanacLunarDate) {
  const isLastDay = date.day >= 29 && date.nextDay.year !== date.year;
  return present(lunarFestivalTable[date.festivalKey], isLastDay && '除夕');
}

/** Lesser days of the lunar calendar, and those that are counted from a solar term. */
export function otherLunarDays(date: AlmanacLunarDate) {
  const solarDateOf = (term: string) => date.terms.find((each) => each.name === term)!.date;
  const isFifthEarthDayAfter = (term: string) => date.solar.isSameDay(fifthEarthDay(solarDateOf(term)));
  return [
    ...(lunarOtherDayTable[date.festivalKey] ?? []),
    ...present(
      date.solar.daysSince(solarDateOf('清明')) === -1 && '寒食节',
      isFifthEarthDayAfter('立春') && '春社',
      isFifthEarthDayAfter('立秋') && '秋社',
    ),
  ];
}

/** The festivals of the solar calendar on a day, also those on a weekday such as the second Sunday of May. */
export function solarFestivals(date: AlmanacSolarDate) {
  const inWeek = (week: number) => solarWeekFestivalTable[`${date.month}-${week}-${date.weekday}`];
  const isInLastWeek = date.day + 7 > daysInMonth(date.year, date.month);
  return present(
    solarFestivalTable[`${date.month}-${date.day}`],
    inWeek(Math.ceil(date.day / 7)),
    isInLastWeek && inWeek(0),
  );
}

/** Memorial days and observances of the solar calendar. */
export function otherSolarDays(date: AlmanacSolarDate) {
  return solarOtherDayTable[`${date.month}-${date.day}`] ?? [];
}

/** The fifth day with the stem 戊 from a date on, the date included. */
function fifthEarthDay(from: AlmanacSolarDate) {
  const { stem } = AlmanacLunarDate.ofSolar(from).dayPillar;
  return from.addDays(mod(4 - stem.index, 10) + 40);
}

function present(...names: (string | false | undefined)[]) {
  return names.filter((name): name is string => !!name);
}
