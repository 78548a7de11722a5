import { objectOf } from '../../app/json';
import { log } from '../../app/log';
import { recordJson } from '../../app/stores/record_json';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { ChartRecord, type ChartRecordStore, chartRecords } from './chart_records';

/** "merge" adds what isn't stored yet, "replace" leaves only the charts of the file. */
export type ImportMode = 'merge' | 'replace';

type ImportResult =
  { success: true; imported: number; skipped: number; failed: number } | { success: false; message: string };

/** All saved charts as the text of a file. */
export function exportChartRecords(store: ChartRecordStore = chartRecords): string {
  const records = store.loadAll().map((record) => record.toJson());
  const exportTime = LocalDateTime.now().toIso();
  return recordJson({ version: '1.0', exportTime, recordCount: records.length, records }, 2);
}

/** 排盘记录_20240501_134530.json */
export const exportFileName = (now = LocalDateTime.now()) =>
  `排盘记录_${now.secondText.replace(/[-:]/g, '').replace(' ', '_')}.json`;

/** Takes the charts of a file into the store, in one step; whatever fails leaves the store as it was. */
export async function importChartRecords(
  text: string,
  mode: ImportMode,
  store: ChartRecordStore = chartRecords,
): Promise<ImportResult> {
  let file: unknown;
  try {
    file = JSON.parse(text);
  } catch {
    return failure('文件已损坏，或不是导出的记录文件');
  }
  const entries = (file as { records?: unknown } | null)?.records;
  if (!Array.isArray(entries)) return failure('无效的导入文件格式');
  const records = entries.flatMap(readable);
  if (!records.length) return failure('导入文件中没有有效的记录');

  let imported = 0;
  const kept = await store.change((stored) => {
    const before = mode === 'merge' ? stored : [];
    const known = new Set(before.map(({ id }) => id));
    const added = records.filter(({ id }) => !known.has(id) && known.add(id));
    imported = added.length;
    return [...before, ...added];
  });
  if (!kept) return failure(store.failureText('保存导入记录失败'));
  return { success: true, imported, skipped: records.length - imported, failed: entries.length - records.length };
}

const failure = (message: string): ImportResult => ({ success: false, message });

function readable(entry: unknown): ChartRecord[] {
  try {
    return [ChartRecord.fromJson(objectOf(entry))];
  } catch (error) {
    log.warn('解析单条记录失败:', error);
    return [];
  }
}
