import type { JsonObject } from '../../app/json';
import { UnsavedWorkBackup } from '../../app/shell/unsaved_work';

export type ChartTab = 'reading' | 'chart' | 'notes';

export interface UnsavedNote {
  note?: string;
  /** The stored note on which the edited one is based. */
  known?: string;
}

/** An open chart as stored on the device until all of it is saved. */
export interface UnsavedChart {
  /** The chart as entered. */
  record: JsonObject;
  /** The displayed chart, if the user has turned it to another moment. */
  shown?: JsonObject;
  /** Whether the record is saved, and only its note isn't. */
  isSaved: boolean;
  /** Whether the saved record has outdated birth data. Saving this chart replaces it. */
  isCastAnew?: boolean;
  note?: UnsavedNote;
  tab: ChartTab;
}

export const UNSAVED_CHARTS_KEY = 'unsaved_charts';

export const createUnsavedChartBackup = () =>
  new UnsavedWorkBackup<UnsavedChart>(UNSAVED_CHARTS_KEY);
