import { LunarDate } from '../core/lunar_date';
import { mod } from '../core/numbers';
import { dayPillar } from '../core/pillars';
import { daysInMonth, type SolarDate } from '../core/solar_date';
import { SolarTerm } from '../core/solar_term';
import {
  lunarFestivalTable,
  lunarOtherDayTable,
  solarFestivalTable,
  solarOtherDayTable,
  solarWeekFestivalTable,
  stateFestivalTable,
} from '../data/festivals';
import type { AlmanacLunarDate } from './almanac_lunar_date';

// The page 节日 lists all festivals of a day. Month grids show one at most, which must be in these
// lists.

/** Solar terms that are also festivals. */
const FESTIVE_TERMS = ['清明', '冬至'];
/** Minor lunar festivals that month grids show as well. */
const LESSER_FESTIVALS = ['上巳节', '中元节'];

/** Returns the lunar festivals of a day. */
export function lunarFestivals(date: AlmanacLunarDate) {
  const { date: solar } = date.solar;
  return compact(
    lunarFestivalTable[date.festivalKey],
    termFestival(solar),
    newYearsEve(LunarDate.ofSolarDate(solar)),
  );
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

/** Returns a day's solar festivals, including those on a weekday like the second Sunday of May. */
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

/** Returns the state festival as month grids name it, from the year of its introduction on. */
export function stateFestival({ year, month, day }: SolarDate) {
  const festival = stateFestivalTable[`${month}-${day}`];
  return festival && year >= festival.from ? festival.name : undefined;
}

/** Returns the festival of a lunar date. In leap months, there are only 清明节, 冬至节 and 除夕. */
export const lunarFestival = (date: LunarDate) =>
  traditionalFestival(date) ?? termFestival(date.toSolarDate()) ?? newYearsEve(date);

/** Returns the festival that has the month and day of a lunar date, as month grids name it. */
export function traditionalFestival({ month, day }: LunarDate) {
  const key = `${month}-${day}`;
  return (
    lunarFestivalTable[key] ??
    lunarOtherDayTable[key]?.find((name) => LESSER_FESTIVALS.includes(name))
  );
}

/** Returns 除夕 for the last day of the lunar year, which isn't always the 30th. */
export const newYearsEve = (date: LunarDate) =>
  date.dayNumber + 1 === date.lunarMonth.lunarYear.nextYearDayNumber ? '除夕' : undefined;

/** 2024年1月1日 元旦 */
export const festivalText = (date: SolarDate | LunarDate, name: string) => `${date.text} ${name}`;

/** Returns 清明节 or 冬至节 on the day of that term. */
function termFestival(date: SolarDate) {
  const name = SolarTerm.beginningOn(date)?.name ?? '';
  return FESTIVE_TERMS.includes(name) ? `${name}节` : undefined;
}

/** Returns the fifth 戊 day from a day on, inclusive. */
const fifthEarthDay = (dayNumber: number) =>
  dayNumber + mod(4 - dayPillar({ dayNumber }).stem.index, 10) + 40;

function compact(...names: (string | false | undefined)[]) {
  return names.filter((name): name is string => !!name);
}
