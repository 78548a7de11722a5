import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { LunarDate } from '../../../calendar_core/core/lunar_date';
import { FourPillars } from '../../../calendar_core/core/pillars';

/** The header of a chart: its time in the lunar calendar and as pillars. */
export interface ChartHeaderInfo {
  dateTime: LocalDateTime;
  /** 十一月初五 */
  lunarDate: string;
  ganZhiYear: string;
  ganZhiMonth: string;
  ganZhiDay: string;
  ganZhiHour: string;
  /** The two void branches of the day: 戌亥 */
  xuanKong: string;
}

export function chartHeader(dateTime: LocalDateTime): ChartHeaderInfo {
  const pillars = FourPillars.of(dateTime);
  return {
    dateTime,
    lunarDate: LunarDate.ofSolarDate(dateTime.date).monthAndDay,
    ganZhiYear: pillars.yearPillar.name,
    ganZhiMonth: pillars.monthPillar.name,
    ganZhiDay: pillars.dayPillar.name,
    ganZhiHour: pillars.hourPillar.name,
    xuanKong: pillars.dayPillar.xunKong.join(''),
  };
}
