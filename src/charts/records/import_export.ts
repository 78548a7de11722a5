import { compareStructural } from 'mobx';
import { isObject, type JsonObject, requireObject } from '../../app/json';
import { readLargeJson, readLargeJsonString } from '../../app/large_json';
import { log } from '../../app/log';
import { findLocalMediaUrls, localMedia } from '../../app/stores/local_media';
import { serializeRecord } from '../../app/stores/record_json';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { mergeNotes } from '../../documents/merge_notes';
import { rulesOf } from '../record_rules';
import { hasNewerClient, withCurrentClient } from './chart_client';
import { ChartRecord } from './chart_record';
import { type ChartRecordStore, chartRecords } from './chart_record_store';
import { withMissingDataFrom } from './duplicate_charts';

/**
 * "merge" merges the charts of the file with the stored ones; "replace" keeps only the charts of
 * the file.
 */
export type ImportMode = 'merge' | 'replace';

type ImportResult =
  | {
      success: true;
      imported: number;
      skipped: number;
      updated: number;
      failed: number;
      lostFiles: number;
    }
  | { success: false; message: string };

type Media = Pick<typeof localMedia, 'export' | 'import'>;

/**
 * In characters. Earlier versions read the file as one string, which browsers limit to about half a
 * billion.
 */
const MAX_MEDIA_LENGTH = 300_000_000;

/** Exports all saved charts, with as many images and recordings of their notes as fit. */
export async function exportChartRecords(
  store: ChartRecordStore = chartRecords,
  media: Media = localMedia,
) {
  const charts = (await store.loadWithNotes()).map(withCurrentClient);
  const records = await Promise.all(
    charts.map(async (chart) => chart.copyWith({ rules: await rulesOf(chart) }).toJson()),
  );
  const exportTime = LocalDateTime.now().toIso();
  const content = serializeRecord(
    { version: '1.0', exportTime, recordCount: records.length, records },
    2,
  );
  // A single string with all images would take ten times their size in memory, too much for phones.
  const parts: BlobPart[] = [content.slice(0, -'\n}'.length)];
  let lostFiles = 0;
  let length = 0;
  for (const url of localUrlsOf(records)) {
    const file = await media.export(url).catch((error) => log.warn('读取图片或音频失败:', error));
    if (file && length + file.length <= MAX_MEDIA_LENGTH) {
      const before = length ? ',' : ',\n  "files": {';
      parts.push(new Blob([`${before}\n    ${JSON.stringify(url)}: ${JSON.stringify(file)}`]));
      length += file.length;
    } else lostFiles++;
  }
  parts.push(length ? '\n  }\n}' : '\n}');
  return { file: new File(parts, exportFileName(), { type: 'application/json' }), lostFiles };
}

const localUrlsOf = (records: { notes?: string | null }[]) =>
  new Set(records.flatMap(({ notes }) => findLocalMediaUrls(notes ?? '')));

/** 排盘记录_20240501_134530.json */
export const exportFileName = (now = LocalDateTime.now()) =>
  `排盘记录_${now.secondText.replace(/[-:]/g, '').replace(' ', '_')}.json`;

/**
 * Imports the charts of a file in one transaction. An error leaves the store as it was; images that
 * can't be stored don't prevent the import.
 */
export async function importChartRecords(
  file: Blob,
  mode: ImportMode,
  store: ChartRecordStore = chartRecords,
  media: Media = localMedia,
): Promise<ImportResult> {
  let content: unknown;
  try {
    content = await readLargeJson(file);
  } catch (error) {
    return importError(
      error instanceof SyntaxError ? '文件已损坏，或不是导出的记录文件' : '无法读取文件',
    );
  }
  const { records: entries, files } = isObject(content) ? content : {};
  if (!Array.isArray(entries)) return importError('无效的导入文件格式');
  const records = entries.flatMap(parseRecord);
  if (!records.length) return importError('导入文件中没有有效的记录');

  let imported = 0;
  let updated = 0;
  const saved = await store.updateAll((stored) => {
    const before = mode === 'merge' ? stored : [];
    const all = mergeCharts(before, records);
    imported = all.size - before.length;
    updated = before.filter((record) => all.get(record.id) !== record).length;
    return [...all.values()];
  });
  if (!saved) return importError(store.errorText('保存导入记录失败'));
  const lostFiles = isObject(files) ? await importMedia(records, file, files, media) : 0;
  const skipped = records.length - imported - updated;
  return {
    success: true,
    imported,
    skipped,
    updated,
    failed: entries.length - records.length,
    lostFiles,
  };
}

/**
 * Merges charts by id. Of two copies, the newer `version` is used, with the notes of both, so that
 * two devices end up with the same charts, whichever imports first.
 */
function mergeCharts(
  stored: readonly ChartRecord[],
  records: readonly ChartRecord[],
): Map<string, ChartRecord> {
  const all = new Map(stored.map((record) => [record.id, record]));
  for (const record of records) {
    const known = all.get(record.id) ?? record;
    const isNewer =
      known.version === record.version
        ? hasNewerClient(record, known)
        : known.version < record.version;
    const [older, newer] = isNewer ? [known, record] : [record, known];
    const merged = withMissingDataFrom(older, newer).copyWith({
      notes: mergeNotes(known.notes, record.notes),
    });
    all.set(record.id, compareStructural(merged, known) ? known : merged);
  }
  return all;
}

/** Resolves to the number of files that couldn't be stored. */
async function importMedia(
  records: ChartRecord[],
  file: Blob,
  files: JsonObject,
  media: Media,
): Promise<number> {
  let failed = 0;
  for (const url of [...localUrlsOf(records)].filter((url) => url in files)) {
    try {
      await media.import(url, await readLargeJsonString(file, files[url]));
    } catch (error) {
      log.warn('保存图片或音频失败:', error);
      failed++;
    }
  }
  return failed;
}

const importError = (message: string): ImportResult => ({ success: false, message });

function parseRecord(entry: unknown): ChartRecord[] {
  try {
    return [ChartRecord.fromJson(requireObject(entry))];
  } catch (error) {
    log.warn('解析单条记录失败:', error);
    return [];
  }
}
