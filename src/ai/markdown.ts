/** What a text is made of, from top to bottom. */
export type Block =
  | { kind: 'code' | 'paragraph'; text: string }
  | { kind: 'heading'; level: number; text: string }
  | { kind: 'list'; isNumbered: boolean; items: string[] }
  | { kind: 'table'; head: string[]; rows: string[][] }
  | { kind: 'rule' };

export interface Span {
  text: string;
  mark?: 'strong' | 'em' | 'code';
}

const NUMBERED = /^\s*\d+\.\s/;
const LIST_ITEM = /^\s*(- |\d+\.\s)/;
const HEADING = /^(####?) (.*)/s;
const MARKED = /(\*\*[^*]+\*\*|\*[^*]+\*|`[^`]+`)/;

const isFence = (line: string) => line.trim().startsWith('```');
const isRow = (line: string) => line.trimStart().startsWith('|');
const isItem = (line: string) => LIST_ITEM.test(line);

/**
 * Whether a text has blocks to show; marks within its lines alone don't count. No sign of a list is looked for beyond its
 * own line: some models end in thousands of empty ones.
 */
export const looksLikeMarkdown = (text: string) =>
  /\n\||^\s*\||```|(^|\n)### |(^|\n)[^\S\n]*(-|\d+\.)\s|\n---\n|^\s*---\s*$/.test(text);

/** Reads line by line, and every line on its own: what fits nothing else is a paragraph. */
export function readBlocks(text: string): Block[] {
  const lines = text.replaceAll('\r\n', '\n').split('\n');
  const blocks: Block[] = [];
  for (let at = 0; at < lines.length; ) {
    if (!lines[at].trim()) {
      at++;
      continue;
    }
    const { block, length } = blockAt(lines, at);
    blocks.push(block);
    at += length;
  }
  return blocks;
}

/** The block that begins with a line, and how many lines it takes. */
function blockAt(lines: readonly string[], start: number): { block: Block; length: number } {
  const line = lines[start];
  if (isFence(line)) {
    const code = runOf(lines, start + 1, (one) => !isFence(one));
    return { block: { kind: 'code', text: code.join('\n').trimEnd() }, length: code.length + 2 };
  }
  const table = runOf(lines, start, isRow);
  if (table.length > 1) return { block: tableOf(table), length: table.length };
  if (isItem(line)) {
    const items = runOf(lines, start, isItem).map((item) => item.replace(LIST_ITEM, ''));
    return { block: { kind: 'list', isNumbered: NUMBERED.test(line), items }, length: items.length };
  }
  return { block: lineBlock(line), length: 1 };
}

function runOf(lines: readonly string[], start: number, belongs: (line: string) => boolean): string[] {
  let end = start;
  while (end < lines.length && belongs(lines[end])) end++;
  return lines.slice(start, end);
}

function lineBlock(line: string): Block {
  if (/^(---|\*\*\*)$/.test(line.trim())) return { kind: 'rule' };
  const [, signs, title] = HEADING.exec(line) ?? [];
  return signs ? { kind: 'heading', level: signs.length, text: title.trim() } : { kind: 'paragraph', text: line };
}

/** The line below the head only parts it from the rows. */
function tableOf([first, , ...others]: string[]): Block {
  const head = cellsOf(first).map((cell) => cell.replace(/^\*\*(.*)\*\*$/, '$1'));
  const rows = others.map(cellsOf).map((cells) => head.map((_, i) => cells[i] ?? ''));
  return { kind: 'table', head, rows };
}

const cellsOf = (line: string) =>
  line
    .trim()
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split('|')
    .map((cell) => cell.trim());

/** Marks don't lie within each other. */
export const readSpans = (text: string): Span[] =>
  text
    .split(MARKED)
    .map((part, i) => (i % 2 ? markedSpan(part) : { text: part }))
    .filter((span) => span.text);

function markedSpan(part: string): Span {
  if (part.startsWith('**')) return { mark: 'strong', text: part.slice(2, -2) };
  return { mark: part.startsWith('*') ? 'em' : 'code', text: part.slice(1, -1) };
}
