import { EarthlyBranch } from '../../../calendar_core/core/cycle';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { mod } from '../../../calendar_core/core/numbers';
import { dayPillar, FourPillars } from '../../../calendar_core/core/pillars';
import type { DaliurenChart } from './chart_data';
import { lessonEntry } from './lesson_entry';
import { EARTH_PLATE } from './plate';

/** 局数: 1 when the heaven plate stands on the earth plate, one more for each place that it lies behind. */
export function computePalaceCount({ tianDiPan }: Pick<DaliurenChart, 'tianDiPan'>) {
  return mod(EARTH_PLATE[0].index - EarthlyBranch.named(tianDiPan[0].dizhi).index, 12) + 1;
}

/** The day that names a chart. It changes at 23:00, an hour before the lessons do. */
export const lessonDay = ({ divineTime }: Pick<DaliurenChart, 'divineTime'>) =>
  FourPillars.of(LocalDateTime.parse(divineTime)).dayPillar;

/** What is said of the lessons and transmissions that the chart shows. */
export function imperialReference(chart: DaliurenChart) {
  const day = dayPillar(LocalDateTime.parse(chart.divineTime).date);
  return lessonEntry(day, mod(1 - computePalaceCount(chart), 12), chart.harmMethod);
}
