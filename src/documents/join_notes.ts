import { newBlockId, type PostBlock } from './blocks';
import { loadNoteDocument } from './load_note';
import { PostDocument } from './post_document';

/** Neither title nor text, nor anything else to see. */
export function isEmptyNote(note?: string): boolean {
  const { document } = loadNoteDocument(note);
  return document.isEmpty && !document.title.trim();
}

/**
 * All of two notes: the fuller one where it holds the other, else one after the other, with what they have in common
 * once. A text that is no document counts as one.
 */
export function joinNotes(first?: string, second?: string): string | undefined {
  if (first === second || isEmptyNote(second)) return first;
  if (isEmptyNote(first)) return second;
  const [a, b] = [first, second].map((note) => loadNoteDocument(note).document);
  if (isWithin(b, a)) return first;
  if (isWithin(a, b)) return second;
  const heading: PostBlock = { id: newBlockId(), kind: 'heading', level: 1, runs: [{ text: b.title }] };
  const blocks = [...a.blocks, ...(hasOtherTitle(b, a) && a.title ? [heading] : []), ...othersOf(b, a)];
  return JSON.stringify(new PostDocument(b.id, a.title || b.title, blocks).toJson());
}

const isWithin = (inner: PostDocument, outer: PostDocument) =>
  !hasOtherTitle(inner, outer) && !othersOf(inner, outer).length;

const hasOtherTitle = ({ title }: PostDocument, { title: other }: PostDocument) => title !== '' && title !== other;

/** The blocks of one document that the other doesn't have. */
function othersOf({ blocks }: PostDocument, other: PostDocument) {
  const known = new Set(other.blocks.map(contentOf));
  return blocks.filter((block) => !known.has(contentOf(block)));
}

const contentOf = ({ id, ...content }: PostBlock) => JSON.stringify(content);
