import { EarthlyBranch } from '../../../calendar_core/core/cycle';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { mod } from '../../../calendar_core/core/numbers';
import { FourPillars } from '../../../calendar_core/core/pillars';
import type { DaliurenChart } from './chart_data';
import { EARTH_PLATE } from './plate';

/** What the reference says of one of the 720 lessons: a heading and sections of text under their titles. */
export interface LessonEntry {
  KeMing: { GanZhi: string; JuShu: number; GanShang: string };
  NeiRong: Record<string, string>;
}

/** 局数: 1 when the heaven plate stands on the earth plate, one more for each place that it lies behind. */
export function computePalaceCount({ tianDiPan }: Pick<DaliurenChart, 'tianDiPan'>) {
  return mod(EARTH_PLATE[0].index - EarthlyBranch.named(tianDiPan[0].dizhi).index, 12) + 1;
}

/** The day under which a chart is looked up. It changes at 23:00, an hour before the lessons do. */
export const lessonDay = ({ divineTime }: Pick<DaliurenChart, 'divineTime'>) =>
  FourPillars.of(LocalDateTime.parse(divineTime)).dayPillar;

/** The entry of a chart's lesson. The texts are the project's own; they load with the first call. */
export async function loadImperialReference(chart: DaliurenChart): Promise<LessonEntry> {
  const { default: entries } = await import('./data/lesson_reference.json');
  return (entries as LessonEntry[])[lessonDay(chart).index * 12 + computePalaceCount(chart) - 1];
}
