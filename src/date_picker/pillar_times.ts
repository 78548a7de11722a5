import { Ganzhi } from '../calendar_core/core/cycle';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { memoize } from '../calendar_core/core/memoize';
import { mod } from '../calendar_core/core/numbers';
import { dayPillar, FourPillars, hourPillar, type PillarRule } from '../calendar_core/core/pillars';
import { MAX_DAY_NUMBER, MAX_YEAR, SolarDate } from '../calendar_core/core/solar_date';
import { SolarTerm } from '../calendar_core/core/solar_term';

const MIN_MONTH_DAYS = 29;
const MAX_MONTH_DAYS = 32;

/**
 * Returns a time for each day in the years 1 to 9999 that has the four pillars, at the hour of the
 * hour's branch. If the month starts or ends on that day, the time is within the month.
 */
export function findSolarTimesForPillars(pillars: FourPillars, rule?: PillarRule): LocalDateTime[] {
  const month = pillars.monthPillar.branch.step(-2).index;
  const firstStem = pillars.yearPillar.stem.index * 2 + 2;
  if (pillars.monthPillar.stem.index !== (firstStem + month) % 10) return [];
  const { branch } = pillars.hourPillar;
  const hours = branch.index === 0 ? [0, 23] : [branch.index * 2];
  const fits = (time: LocalDateTime) => FourPillars.of(time, rule).equals(pillars);
  const found: LocalDateTime[] = [];
  for (const start of monthStarts(pillars.yearPillar.index * 12 + month)) {
    const days = mod(pillars.dayPillar.index - dayPillar(start.date).index, 60);
    if (days > MAX_MONTH_DAYS) continue;
    for (const hour of hours) {
      const times = candidateTimes(start, days, hour).filter(
        (time) => hourPillar(time) === pillars.hourPillar,
      );
      // Saves a check that costs as much as the search.
      const isMidMonth = days > 0 && days < MIN_MONTH_DAYS && hour < 23;
      const time = isMidMonth ? times[0] : times.find(fits);
      if (time) found.push(time);
    }
  }
  return found;
}

/**
 * Returns the start of a month in each year with a given pillar. The key is twelve times the
 * pillar's index plus the month.
 */
const monthStarts = memoize((key) => {
  const starts: LocalDateTime[] = [];
  const firstYear = Ganzhi.of(Math.floor(key / 12) - 57).index + 1;
  for (let year = firstYear; year <= MAX_YEAR; year += 60) {
    const start = SolarTerm.named(year, '立春').step(2 * (key % 12));
    if (start.year <= MAX_YEAR) starts.push(start.time);
  }
  return starts;
});

/** Returns times for an hour on a day after the start of a month, the preferred one first. */
function candidateTimes(start: LocalDateTime, days: number, hour: number): LocalDateTime[] {
  if (days === 0 && hour === start.hour) return [start];
  const dayNumber = start.date.dayNumber + days;
  if (dayNumber > MAX_DAY_NUMBER) return [];
  const onTheHour = LocalDateTime.ofDate(SolarDate.ofDayNumber(dayNumber), hour);
  const earlier = onTheHour.plusSeconds(-3600);
  return days === 30 ? [earlier, onTheHour] : [onTheHour, earlier];
}

/**
 * Returns the index of the time closest to a moment, the first one of a tie; 0 for an empty list.
 */
export function closestTimeIndex(times: readonly LocalDateTime[], moment: LocalDateTime) {
  const distances = times.map((time) => Math.abs(time.secondsSince(moment)));
  return Math.max(0, distances.indexOf(Math.min(...distances)));
}

/** Returns the six pairs with a stem. Their branches have the parity of the stem. */
export const pairsOfStem = (stem: number) =>
  Array.from({ length: 6 }, (_, i) => Ganzhi.of(6 * stem - 5 * (i * 2 + (stem % 2))));
