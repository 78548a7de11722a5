// Posts, articles and chart notes are flat lists of blocks. The text of a block consists of runs. A
// new kind of block must also be added to `serialize_block.ts` and `parse_block.ts` (otherwise it
// is loaded as an empty paragraph), to `document_view.tsx`, which renders it, and to
// `editor/insert_sheet.tsx`, which offers it. Text blocks also need a node in `editor/schema.ts`,
// and `breaksLineOnEnter` in `editor/commands.ts` decides whether Enter stays in them. The first
// test of `document.test.ts` saves and loads every kind.

/** A run: text with one style throughout. Colors are "#" and six digits. */
export interface TextAttributes {
  text: string;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strikethrough?: boolean;
  color?: string;
  highlight?: string;
  link?: string;
  mentionUserId?: string;
  mentionNickname?: string;
  topicId?: string;
  topicName?: string;
}

interface Block<Kind extends string> {
  id: string;
  kind: Kind;
}

interface WithRuns {
  runs: TextAttributes[];
}

interface Alignable extends WithRuns {
  /** "center" or "right"; anything else is left-aligned. */
  align?: string;
}

interface ParagraphBlock extends Block<'paragraph'>, Alignable {}

export interface HeadingBlock extends Block<'heading'>, Alignable {
  /** 1 to 6. */
  level: number;
}

interface QuoteBlock extends Block<'quote'>, Alignable {}

/** One item of a list. Adjacent items form the list. */
interface BulletedListBlock extends Block<'bulletedList'>, WithRuns {}

interface NumberedListBlock extends Block<'numberedList'>, WithRuns {}

/** A colored box, 高亮块. Stored as "code_block". */
interface HighlightBlock extends Block<'highlight'>, Alignable {
  backgroundColor?: string;
}

interface DividerBlock extends Block<'divider'> {}

export interface ImageBlock extends Block<'image'> {
  url: string;
  alt?: string;
  width?: number;
  height?: number;
  align?: string;
}

export interface AudioBlock extends Block<'audio'> {
  url: string;
  /** In seconds. */
  duration?: number;
  caption?: string;
}

/** A saved chart, either referenced or embedded ("full") for readers who don't have the record. */
export interface DivinationRecordBlock extends Block<'divinationRecord'> {
  recordId: string;
  embedMode: string;
  title?: string;
  /** Name of the chart method. */
  shushu?: string;
  divinationDatetime?: string;
  divinationParams: string[];
  resultData?: Record<string, unknown>;
}

export interface TopicBlock extends Block<'topic'> {
  topicId: string;
  topicName: string;
  colour?: string;
}

export interface MentionBlock extends Block<'mention'> {
  userId: string;
  nickname: string;
}

export type TextBlock =
  | ParagraphBlock
  | HeadingBlock
  | QuoteBlock
  | BulletedListBlock
  | NumberedListBlock
  | HighlightBlock;

/** A block without editable text, which is selected as a whole. */
export type AtomicBlock =
  DividerBlock | ImageBlock | AudioBlock | DivinationRecordBlock | TopicBlock | MentionBlock;

export type PostBlock = TextBlock | AtomicBlock;

export const isTextBlock = (block: PostBlock): block is TextBlock => 'runs' in block;

export const DEFAULT_HIGHLIGHT_BLOCK_COLOR = '#E3F2FD';

let lastId = 0;

/** Returns the time in microseconds. Browsers round it, so ids count up from the last one. */
export function newBlockId(): string {
  lastId = Math.max(lastId + 1, Date.now() * 1000);
  return `${lastId}`;
}

export const emptyParagraph = (): ParagraphBlock => ({
  id: newBlockId(),
  kind: 'paragraph',
  runs: [],
});

/** Returns the text of a block without its styles; empty if it isn't text. */
export const plainText = (block: PostBlock) =>
  'runs' in block ? block.runs.map(({ text }) => text).join('') : '';

export const hasVisibleText = (runs: TextAttributes[]) => runs.some(({ text }) => text.trim());

export const isEmptyParagraph = (block: PostBlock) =>
  block.kind === 'paragraph' && !hasVisibleText(block.runs);
