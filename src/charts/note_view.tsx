import type { DivinationRecordBlock } from '../community/document/blocks';
import { PostDocumentView } from '../community/document/document_view';
import { loadNoteDocument } from '../community/document/load_note';
import { EmbeddedRecordCard } from './records/record_cards';

/** The note of a chart, for reading. */
export const ChartNoteView = ({ note }: { note?: string }) => (
  <PostDocumentView document={loadNoteDocument(note).document} padding={16} recordCard={NoteRecordCard} />
);

export function NoteRecordCard({ block, readOnly }: { block: DivinationRecordBlock; readOnly: boolean }) {
  const { recordId, title, shushu: method, divinationDatetime: time, divinationParams: params } = block;
  return <EmbeddedRecordCard block={{ recordId, title, method, time, params }} readOnly={readOnly} />;
}
