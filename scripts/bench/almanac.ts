import { activitiesOfDay, spiritsOfDay } from '../../src/calendar_core/almanac/activities';
import { AlmanacLunarDate } from '../../src/calendar_core/almanac/almanac_lunar_date';
import {
  lunarFestivals,
  otherLunarDays,
  otherSolarDays,
  solarFestivals,
} from '../../src/calendar_core/almanac/festivals';
import { DaoliDay } from '../../src/calendar_core/almanac/taoist';
import { LocalDateTime } from '../../src/calendar_core/core/local_date_time';
import { GanzhiDay } from '../../src/calendar_core/core/pillars';
import { SolarDate } from '../../src/calendar_core/core/solar_date';
import { TibetanDate } from '../../src/calendar_core/tibetan/tibetan';
import type { Benchmark } from '../bench';

/** The six weeks that a month page shows. */
const days = Array.from({ length: 42 }, (_, index) => SolarDate.of(2025, 6, 29).addDays(index));

const forEachDay = (run: (day: SolarDate) => void) => () => {
  for (const day of days) run(day);
};

export const benchmarks: Benchmark[] = [
  {
    name: '42 almanac dates with festivals and Taoist days',
    target: '5 ms',
    run: forEachDay((day) => {
      const date = AlmanacLunarDate.ofTime(LocalDateTime.ofDate(day));
      lunarFestivals(date);
      otherLunarDays(date);
      solarFestivals(day);
      otherSolarDays(day);
      void new DaoliDay(date).festivals;
    }),
  },
  {
    name: 'spirits and activities of 42 days',
    target: '5 ms',
    run: forEachDay((day) => {
      const pillars = GanzhiDay.of(day);
      spiritsOfDay(pillars);
      activitiesOfDay(pillars);
    }),
  },
  {
    name: '42 Tibetan dates',
    target: '1 ms',
    run: forEachDay((day) => void TibetanDate.ofSolarDate(day).text),
  },
];
