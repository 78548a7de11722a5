import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { LunarDate } from '../../calendar_core/core/lunar';
import { FourPillars } from '../../calendar_core/core/pillars';

/** The moment of a chart with its lunar date and pillars, under the names of stored charts. */
export interface ChartHeaderInfo {
  /** Milliseconds since 1970-01-01 UTC. */
  dateTime: number;
  lunarDate: string;
  ganZhiYear: string;
  ganZhiMonth: string;
  ganZhiDay: string;
  ganZhiHour: string;
  /** The day's two void branches. */
  xuanKong: string;
}

export function chartHeaderInfo(moment: LocalDateTime): ChartHeaderInfo {
  const { lunarMonth, dayName } = LunarDate.ofSolarDate(moment.date);
  const { yearPillar, monthPillar, dayPillar, hourPillar } = FourPillars.of(moment);
  return {
    dateTime: moment.instant,
    lunarDate: lunarMonth.name + dayName,
    ganZhiYear: yearPillar.name,
    ganZhiMonth: monthPillar.name,
    ganZhiDay: dayPillar.name,
    ganZhiHour: hourPillar.name,
    xuanKong: dayPillar.xunKong.join(''),
  };
}
