/** What a text is made of, from top to bottom. */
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
 * Whether a text has blocks to show; marks within its lines alone don't count. No sign of a list is looked for beyond its
 * own line: some models end in thousands of empty ones.
 */
export const looksLikeMarkdown = (text: string) =>
  /\n\||^\s*\||```|(^|\n)### |(^|\n)[^\S\n]*(-|\d+\.)\s|\n---\n|^\s*---\s*$/.test(text);

/** Reads line by line, and every line on its own: what fits nothing else is a paragraph. */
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

/** The block that begins with a line, and how many lines it takes. */
function parseBlockAt(lines: readonly string[], start: number): { block: MarkdownBlock; length: number } {
  const line = lines[start];
  if (isFence(line)) {
    const code = takeLinesWhile(lines, start + 1, (one) => !isFence(one));
    return { block: { kind: 'code', text: code.join('\n').trimEnd() }, length: code.length + 2 };
  }
  const table = takeLinesWhile(lines, start, isTableRow);
  if (table.length > 1) return { block: parseTable(table), length: table.length };
  if (isListItem(line)) {
    const items = takeLinesWhile(lines, start, isListItem).map((item) => item.replace(LIST_ITEM, ''));
    return { block: { kind: 'list', isNumbered: NUMBERED.test(line), items }, length: items.length };
  }
  return { block: parseLine(line), length: 1 };
}

function takeLinesWhile(lines: readonly string[], start: number, predicate: (line: string) => boolean): string[] {
  let end = start;
  while (end < lines.length && predicate(lines[end])) end++;
  return lines.slice(start, end);
}

function parseLine(line: string): MarkdownBlock {
  if (/^(---|\*\*\*)$/.test(line.trim())) return { kind: 'rule' };
  const [, signs, title] = HEADING.exec(line) ?? [];
  return signs ? { kind: 'heading', level: signs.length, text: title.trim() } : { kind: 'paragraph', text: line };
}

/** The line below the head only parts it from the rows. */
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

/** Marks don't lie within each other. */
export const parseInline = (text: string): InlineSpan[] =>
  text
    .split(MARKED)
    .map((part, i) => (i % 2 ? parseMarked(part) : { text: part }))
    .filter((span) => span.text);

function parseMarked(part: string): InlineSpan {
  if (part.startsWith('**')) return { mark: 'strong', text: part.slice(2, -2) };
  return { mark: part.startsWith('*') ? 'em' : 'code', text: part.slice(1, -1) };
}
