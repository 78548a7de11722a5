/** A block of a Markdown text. */
export type MarkdownBlock =
  | { kind: 'code' | 'paragraph'; text: string }
  | { kind: 'heading'; level: number; text: string }
  | { kind: 'list'; isNumbered: boolean; items: string[] }
  | { kind: 'table'; head: string[]; rows: string[][] }
  | { kind: 'rule' };

export interface InlineSpan {
  text: string;
  mark?: 'strong' | 'em' | 'code';
}

const NUMBERED = /^\s*\d+\.\s/;
const LIST_ITEM = /^\s*(- |\d+\.\s)/;
const HEADING = /^(####?) (.*)/s;
const MARKED = /(\*\*[^*]+\*\*|\*[^*]+\*|`[^`]+`)/;

const isFence = (line: string) => line.trim().startsWith('```');
const isTableRow = (line: string) => line.trimStart().startsWith('|');
const isListItem = (line: string) => LIST_ITEM.test(line);

/**
 * Whether a text contains Markdown blocks; inline marks alone don't count. List markers are only
 * matched within a line, because some models end with thousands of empty lines.
 */
export const looksLikeMarkdown = (text: string) =>
  /\n\||^\s*\||```|(^|\n)### |(^|\n)[^\S\n]*(-|\d+\.)\s|\n---\n|^\s*---\s*$/.test(text);

/** Parses a text line by line. Lines that match no other block are paragraphs of their own. */
export function parseMarkdown(text: string): MarkdownBlock[] {
  const lines = text.replaceAll('\r\n', '\n').split('\n');
  const blocks: MarkdownBlock[] = [];
  for (let at = 0; at < lines.length; ) {
    if (!lines[at].trim()) {
      at++;
      continue;
    }
    const { block, length } = parseBlockAt(lines, at);
    blocks.push(block);
    at += length;
  }
  return blocks;
}

/** Parses the block that starts at a line, and returns its number of lines. */
function parseBlockAt(
  lines: readonly string[],
  start: number,
): { block: MarkdownBlock; length: number } {
  const line = lines[start];
  if (isFence(line)) {
    const code = takeLinesWhile(lines, start + 1, (one) => !isFence(one));
    return { block: { kind: 'code', text: code.join('\n').trimEnd() }, length: code.length + 2 };
  }
  const table = takeLinesWhile(lines, start, isTableRow);
  if (table.length > 1) return { block: parseTable(table), length: table.length };
  if (isListItem(line)) {
    const items = takeLinesWhile(lines, start, isListItem).map((item) =>
      item.replace(LIST_ITEM, ''),
    );
    return {
      block: { kind: 'list', isNumbered: NUMBERED.test(line), items },
      length: items.length,
    };
  }
  return { block: parseLine(line), length: 1 };
}

function takeLinesWhile(
  lines: readonly string[],
  start: number,
  predicate: (line: string) => boolean,
): string[] {
  let end = start;
  while (end < lines.length && predicate(lines[end])) end++;
  return lines.slice(start, end);
}

function parseLine(line: string): MarkdownBlock {
  if (/^(---|\*\*\*)$/.test(line.trim())) return { kind: 'rule' };
  const [, marker, title] = HEADING.exec(line) ?? [];
  return marker
    ? { kind: 'heading', level: marker.length, text: title.trim() }
    : { kind: 'paragraph', text: line };
}

/** The second line only separates the header from the rows. */
function parseTable([first, , ...others]: string[]): MarkdownBlock {
  const head = parseCells(first).map((cell) => cell.replace(/^\*\*(.*)\*\*$/, '$1'));
  const rows = others.map(parseCells).map((cells) => head.map((_, i) => cells[i] ?? ''));
  return { kind: 'table', head, rows };
}

const parseCells = (line: string) =>
  line
    .trim()
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split('|')
    .map((cell) => cell.trim());

/** Parses inline marks, which can't be nested. */
export const parseInline = (text: string): InlineSpan[] =>
  text
    .split(MARKED)
    .map((part, i) => (i % 2 ? parseMarked(part) : { text: part }))
    .filter((span) => span.text);

function parseMarked(part: string): InlineSpan {
  if (part.startsWith('**')) return { mark: 'strong', text: part.slice(2, -2) };
  return { mark: part.startsWith('*') ? 'em' : 'code', text: part.slice(1, -1) };
}
