import { EarthlyBranch } from '../../../calendar_core/core/cycle';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { mod } from '../../../calendar_core/core/numbers';
import { dayPillar, FourPillars } from '../../../calendar_core/core/pillars';
import { chineseNumeral } from '../../../calendar_core/core/text';
import type { DaliurenChart } from './chart_data';
import { interpretLesson } from './lesson_interpretation';
import { EARTH_PLATE } from './plate';

/**
 * 局数: 1 if the heaven plate is aligned with the earth plate, plus one for each place that it is
 * behind.
 */
export function computePalaceCount({ tianDiPan }: Pick<DaliurenChart, 'tianDiPan'>) {
  return mod(EARTH_PLATE[0].index - EarthlyBranch.named(tianDiPan[0].dizhi).index, 12) + 1;
}

/** Returns the day that names a chart. It changes at 23:00, an hour before that of the lessons. */
const namingDay = ({ divineTime }: Pick<DaliurenChart, 'divineTime'>) =>
  FourPillars.of(LocalDateTime.parse(divineTime)).dayPillar;

/** Returns the day of the lessons and transmissions, which changes at midnight. */
const dayOfLessons = ({ divineTime }: DaliurenChart) =>
  dayPillar(LocalDateTime.parse(divineTime).date);

/** Returns the interpretation of the chart's lessons and transmissions. */
export const lessonInterpretationOf = (chart: DaliurenChart) =>
  interpretLesson(dayOfLessons(chart), mod(1 - computePalaceCount(chart), 12), chart.harmMethod);

interface LessonHeading {
  /** 甲子日 */
  day: string;
  /** 第九局 */
  count: string;
  /** 干上午 */
  overStem?: string;
  /** Replaces `overStem` from 23:00 to midnight, when the lessons belong to another day. */
  ofDayBefore?: string;
}

/** Returns the parts of 课名, such as 甲子日, 第九局 and 干上午. */
export function lessonHeading(chart: DaliurenChart): LessonHeading {
  const named = namingDay(chart);
  const day = dayOfLessons(chart);
  const overStem = `干上${chart.siKeData[3].tianpan}`;
  return {
    day: `${named.name}日`,
    count: `第${chineseNumeral(computePalaceCount(chart))}局`,
    ...(day === named
      ? { overStem }
      : { ofDayBefore: `四课、三传及其空亡属${day.name}日，${overStem}` }),
  };
}
