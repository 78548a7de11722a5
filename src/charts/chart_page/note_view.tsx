import type { JsonObject } from '../../app/json';
import { log } from '../../app/log';
import { ToastService } from '../../app/ui/toast';
import type { DivinationRecordBlock } from '../../documents/blocks';
import { PostDocumentView } from '../../documents/document_view';
import { loadNoteDocument } from '../../documents/load_note';
import { openChartFromRecordCard, openChartRecord } from '../open_record';
import { ChartRecord } from '../records/chart_record';
import { EmbeddedRecordCard } from '../records/record_cards';

export const ChartNoteView = ({ note }: { note?: string }) => (
  <PostDocumentView
    document={loadNoteDocument(note).document}
    padding={16}
    recordCard={NoteRecordCard}
  />
);

/** A chart embedded in another user's post. It opens read-only, from the data in the post. */
export function PostRecordCard({ block }: { block: DivinationRecordBlock }) {
  const {
    title,
    shushu: method,
    divinationDatetime: time,
    divinationParams: params,
    resultData,
  } = block;
  const open = () => {
    if (!resultData) {
      return openChartFromRecordCard({ method: method ?? '', params, readOnly: true });
    }
    try {
      const record = ChartRecord.fromJson(truncateTexts(resultData));
      return openChartRecord(record.copyWith({ rules: record.rules ?? {} }), { readOnly: true });
    } catch (error) {
      log.warn('帖子中的排盘无法读取', error);
      ToastService.error('打开卦象失败：无法恢复数据');
    }
  };
  return (
    <EmbeddedRecordCard block={{ title: title || '记录', method, time, params }} onOpen={open} />
  );
}

/**
 * In characters. No text of a chart is as long; endless ones in malicious posts froze the page for
 * minutes.
 */
const MAX_TEXT_LENGTH = 10_000;

const truncateTexts = (chart: JsonObject): JsonObject =>
  JSON.parse(JSON.stringify(chart), (_key, value) =>
    typeof value === 'string' ? value.slice(0, MAX_TEXT_LENGTH) : value,
  );

export function NoteRecordCard({
  block,
  readOnly,
}: {
  block: DivinationRecordBlock;
  readOnly: boolean;
}) {
  const {
    recordId,
    title,
    shushu: method,
    divinationDatetime: time,
    divinationParams: params,
  } = block;
  return (
    <EmbeddedRecordCard block={{ recordId, title, method, time, params }} readOnly={readOnly} />
  );
}
