import { LAST_DAY, LAST_YEAR, SolarDate } from '../calendar_core/core/civil';
import { Ganzhi } from '../calendar_core/core/cycle';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { memoize } from '../calendar_core/core/memoize';
import { mod } from '../calendar_core/core/numbers';
import { dayPillar, FourPillars, hourPillar, type PillarRule } from '../calendar_core/core/pillars';
import { SolarTerm } from '../calendar_core/core/solar_term';

const MIN_MONTH_DAYS = 29;
const MAX_MONTH_DAYS = 32;
const LI_CHUN = 3;

/**
 * Every day of the years 1 to 9999 that has the four pillars, with the hour of the hour's branch. A day on which the
 * month begins or ends gives a time that lies within the month.
 */
export function findSolarTimesForPillars(wanted: FourPillars, rule?: PillarRule): LocalDateTime[] {
  const month = wanted.monthPillar.branch.step(-2).index;
  const firstStem = wanted.yearPillar.stem.index * 2 + 2;
  if (wanted.monthPillar.stem.index !== (firstStem + month) % 10) return [];
  const { branch } = wanted.hourPillar;
  const hours = branch.index === 0 ? [0, 23] : [branch.index * 2];
  const fits = (time: LocalDateTime) => FourPillars.of(time, rule).equals(wanted);
  return monthStarts(wanted.yearPillar.index * 12 + month).flatMap((opening) => {
    const days = mod(wanted.dayPillar.index - dayPillar(opening.date).index, 60);
    if (days > MAX_MONTH_DAYS) return [];
    return hours.flatMap((hour) => {
      const times = candidateTimes(opening, days, hour).filter((time) => hourPillar(time) === wanted.hourPillar);
      const amidMonth = days > 0 && days < MIN_MONTH_DAYS && hour < 23; // saves a check that costs as much as the search
      return (amidMonth ? times[0] : times.find(fits)) ?? [];
    });
  });
}

/** When the month begins in each year that has a pillar; the key is the pillar's index by twelve plus the month. */
const monthStarts = memoize((key) => {
  const openings: LocalDateTime[] = [];
  for (let year = Ganzhi.of(Math.floor(key / 12) - 57).index + 1; year <= LAST_YEAR; year += 60) {
    const opening = SolarTerm.of(year, LI_CHUN + 2 * (key % 12));
    if (opening.year <= LAST_YEAR) openings.push(opening.time);
  }
  return openings;
});

/** The hour of a day counted from the opening of a month, the time to prefer first. */
function candidateTimes(opening: LocalDateTime, days: number, hour: number): LocalDateTime[] {
  if (days === 0 && hour === opening.hour) return [opening];
  const dayNumber = opening.date.dayNumber + days;
  if (dayNumber > LAST_DAY) return [];
  const onTheHour = LocalDateTime.ofDate(SolarDate.ofDayNumber(dayNumber), hour);
  const earlier = onTheHour.plusSeconds(-3600);
  return days === 30 ? [earlier, onTheHour] : [onTheHour, earlier];
}

/** The index of the time nearest to a moment, the first of two as near; 0 for an empty list. */
export function closestTimeIndex(times: readonly LocalDateTime[], moment: LocalDateTime) {
  const distances = times.map((time) => Math.abs(time.secondsSince(moment)));
  return Math.max(0, distances.indexOf(Math.min(...distances)));
}

/** The six pairs that begin with a stem; their branches have the parity of the stem. */
export const pairsOfStem = (stem: number) =>
  Array.from({ length: 6 }, (_, place) => Ganzhi.of(6 * stem - 5 * (place * 2 + (stem % 2))));
