import { mergeNotes, withTombstones } from '../../documents/merge_notes';
import { ChartRecord } from '../records/chart_record';
import { chartRecords } from '../records/chart_record_store';
import { findSavedChart } from '../records/duplicate_charts';
import type { UnsavedChart } from './unsaved_chart';

/** Whether the unsaved chart of a closed browser tab was saved after all, while the tab closed. */
export async function isAlreadySaved(
  { record, note, isSaved }: UnsavedChart,
  records = chartRecords,
): Promise<boolean> {
  const chart = ChartRecord.fromJson(record);
  const saved = isSaved ? records.findById(chart.id) : findSavedChart(chart, records.loadAll());
  if (!saved) return false;
  await records.loadNote(saved.id);
  const stored = records.noteOf(saved.id);
  if (stored === note?.note) return true;
  const wasStoredSince = stored !== note?.known;
  const isContained = () =>
    mergeNotes(stored, withTombstones(note?.known, note?.note ?? '')) === stored;
  return wasStoredSince && isContained(); // another browser tab may have added to the stored note
}
