/** A note is stored as a document of blocks; every line of plain text is a paragraph of its own. */
interface NoteBlock {
  type: string;
  content?: { text?: { text?: string }[] };
}

export function noteOfText(text: string): string {
  const now = new Date().toISOString();
  const blocks = text.split('\n').map((line, position) => ({
    id: `${Date.now()}${position}`,
    type: 'paragraph',
    position,
    content: { text: line ? [{ text: line }] : [] },
    createdAt: now,
    updatedAt: now,
  }));
  return JSON.stringify({ id: `${Date.now()}`, title: '', blocks, createdAt: now, updatedAt: now });
}

export const textOfNote = (note = '') => blocksOf(note).map(textOfBlock).join('\n');

export const isEmptyNote = (note = '') =>
  blocksOf(note).every((block) => block.type === 'paragraph' && !textOfBlock(block).trim());

/** One note after the other, as one document. */
export function joinNotes(first: string, second: string): string {
  const blocks = [...blocksOf(first), ...blocksOf(second)].map((block, position) => ({ ...block, position }));
  return JSON.stringify({ ...JSON.parse(second), blocks });
}

/** A text that is no document counts as one paragraph, so that nothing is lost. */
function blocksOf(note: string): NoteBlock[] {
  if (!note) return [];
  try {
    const { blocks } = JSON.parse(note);
    if (Array.isArray(blocks)) return blocks;
  } catch {}
  return [{ type: 'paragraph', content: { text: [{ text: note }] } }];
}

const textOfBlock = ({ content }: NoteBlock) => (content?.text ?? []).map(({ text }) => text ?? '').join('');
