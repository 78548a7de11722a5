import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { activitiesOfDay, activitiesOfHour, luckOfHour, spiritsOfDay } from './almanac/activities';
import { AlmanacLunarDate } from './almanac/almanac_lunar_date';
import { BuddhistDay } from './almanac/buddhist';
import { buildCalendarDayInfo } from './almanac/calendar_day_info';
import * as attributes from './almanac/day_attributes';
import * as dayTexts from './almanac/day_texts';
import { taisuiDirectionOfDay } from './almanac/directions';
import { energyBand, pillarScore, TIME_SCALES } from './almanac/energy';
import {
  lunarFestivals,
  otherLunarDays,
  otherSolarDays,
  solarFestivals,
} from './almanac/festivals';
import { moonPhase } from './almanac/moon_phase';
import { flyingStarGrid, nineStarNumberForScale } from './almanac/nine_stars';
import { dayOfTerm, dogDay, nineNinesDay } from './almanac/seasons';
import { DaoliDay } from './almanac/taoist';
import { solarTermTodayInfo } from './almanac/term_today';
import { LocalDateTime } from './core/local_date_time';
import { FourPillars, GanzhiDay } from './core/pillars';
import { trueSolarTime } from './core/true_solar_time';

/**
 * What the almanac says of a day never changes, and users have planned by it. The snapshot has a
 * checksum of each part for days in all seasons of two centuries. After a correction, make sure
 * that only the corrected parts differ, and update it:
 *   npm run unit -- src/calendar_core/unchanged_days.test.ts -u
 */
const DAYS = 1500;
const MINUTES_APART = 53 * 1440 + 67;

/** What the pages of the calendar show of a time. */
const PARTS: Record<string, (time: LocalDateTime, date: AlmanacLunarDate) => unknown> = {
  pillars: (time) => [FourPillars.of(time, 'next day').text, FourPillars.of(time, 'same day').text],
  lunar: (_, date) => [date.text, date.monthDayCount, date.termToday],
  grid: ({ date }) => ({ ...buildCalendarDayInfo(date), term: undefined }),
  festivals: ({ date }, lunar) => [
    lunarFestivals(lunar),
    otherLunarDays(lunar),
    solarFestivals(date),
    otherSolarDays(date),
  ],
  佛历: (_, date) => {
    const day = new BuddhistDay(date);
    const fasts = [
      day.isSixFastDay,
      day.isTenFastDay,
      day.isNewOrFullMoon,
      day.isGuanyinFast,
      day.isYanggongDay,
    ];
    return [day.text, day.festivals, day.observances, fasts];
  },
  道历: (_, date) => {
    const day = new DaoliDay(date);
    const kinds = [
      day.isSanhuiDay,
      day.isSanyuanDay,
      day.isBajieDay,
      day.isWulaDay,
      day.isBahuiDay,
      day.isTianshe,
    ];
    return [day.text, day.festivals, kinds, day.isMingwuDay, day.isAnwuDay];
  },
  宜忌: ({ date }) => [spiritsOfDay(GanzhiDay.of(date)), activitiesOfDay(GanzhiDay.of(date))],
  时辰: (time) => [activitiesOfHour(time), luckOfHour(time)],
  attributes: ({ date }) => {
    const { monthPillar: month, dayPillar: day } = GanzhiDay.of(date);
    return [
      attributes.dutyOfficerOf(month.branch, day.branch),
      attributes.dayGodOf(month.branch, day.branch),
      attributes.mansionOfDay(date.dayNumber),
      attributes.pengzuText(day),
      attributes.fetalGodPosition(day),
      taisuiDirectionOfDay(day, date.year),
      dayTexts.clashText(day),
      dayTexts.clashDirection(day),
      dayTexts.salaryText(day),
    ];
  },
  seasons: ({ date }, lunar) => [
    dogDay(date),
    nineNinesDay(date),
    dayOfTerm(date),
    solarTermTodayInfo(date),
    moonPhase(date),
    dayTexts.termAndPentadText(lunar),
    dayTexts.pentadName(lunar),
    dayTexts.mansionVerse(lunar),
  ],
  九星: (time) =>
    TIME_SCALES.map(({ value }) => flyingStarGrid(nineStarNumberForScale(time, value))),
  能量: (time) => TIME_SCALES.map(({ value }) => energyBand(value, pillarScore(time, value, 0.4))),
  真太阳时: (time) => trueSolarTime(time, 87.6).secondText,
};

test('describes days of the past and the future as before', () => {
  const first = LocalDateTime.parse('1880-01-01 00:00');
  const times = Array.from({ length: DAYS }, (_, i) => first.plusMinutes(i * MINUTES_APART));
  const checksums = Object.entries(PARTS).map(([name, describe]) => {
    const texts = times.map((time) =>
      JSON.stringify(describe(time, AlmanacLunarDate.ofTime(time))),
    );
    return `${name} ${createHash('sha1').update(texts.join('\n')).digest('hex').slice(0, 4)}`;
  });
  expect(checksums).toMatchSnapshot();
});
