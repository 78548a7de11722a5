import { NoteRecordCard } from '../../charts/note_view';
import { openChartRecord } from '../../charts/open_method';
import { ChartRecord } from '../../charts/records/chart_records';
import { ShownRecordCard } from '../../charts/records/record_cards';
import type { DivinationRecordBlock } from '../document/blocks';
import type { RecordCard } from '../document/document_view';

/** A chart in a post, which carries it whole for readers who don't have the record; it opens for looking only. */
export const PostRecordCard: RecordCard = ({ block }) => {
  const record = recordIn(block);
  if (!record) return <NoteRecordCard block={block} readOnly />;
  return <ShownRecordCard record={record} onClick={() => openChartRecord(record, { readOnly: true })} />;
};

/** Any of it may be wrong: it comes from a stranger. */
function recordIn({ resultData }: DivinationRecordBlock): ChartRecord | undefined {
  try {
    return resultData && ChartRecord.fromJson(resultData);
  } catch {
    return undefined;
  }
}
