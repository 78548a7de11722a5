import { newBlockId, type PostBlock } from '../../documents/blocks';
import { loadNoteDocument } from '../../documents/load_note';
import { PostDocument } from '../../documents/post_document';

/** Neither title nor text, nor anything else to see. */
export function isEmptyNote(note?: string): boolean {
  const { document } = loadNoteDocument(note);
  return document.isEmpty && !document.title.trim();
}

/** One note after the other, as one document. A text that is no document counts as one, so that nothing is lost. */
export function joinNotes(first: string, second: string): string {
  const [a, b] = [first, second].map((note) => loadNoteDocument(note).document);
  const heading: PostBlock = { id: newBlockId(), kind: 'heading', level: 1, runs: [{ text: b.title }] };
  const blocks = [...a.blocks, ...(a.title && b.title ? [heading] : []), ...b.blocks];
  return JSON.stringify(new PostDocument(b.id, a.title || b.title, blocks).toJson());
}
