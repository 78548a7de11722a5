import { isTextBlock, type PostBlock, plainText } from './blocks';

// Far more than users write, but few enough for readers' devices to render without freezing.
const MAX_BLOCKS = 3000;
const MAX_RUNS = 10_000;
const MAX_FILES = 500;
const MAX_CHARTS = 200;
/**
 * In characters. Text that can't wrap, or has many combining marks on a character, takes minutes to
 * lay out.
 */
const MAX_WORD_LENGTH = 1000;

/** Lists show no more of a title. */
export const MAX_TITLE_LENGTH = 200;

export function titleError(title: string): string | undefined {
  const { length } = [...title.trim()];
  return length > MAX_TITLE_LENGTH
    ? `标题有 ${length} 字，最多 ${MAX_TITLE_LENGTH} 字，请缩短`
    : undefined;
}

/** Returns an error message if there is too much to publish. */
export function sizeError(blocks: readonly PostBlock[]): string | undefined {
  const runs = blocks.filter(isTextBlock).flatMap((block) => block.runs);
  const files = blocks.filter((block) => 'url' in block);
  const charts = blocks.filter(({ kind }) => kind === 'divinationRecord');
  return (
    blockCountError(blocks.length) ??
    fileCountError(files.length) ??
    chartCountError(charts.length) ??
    runCountError(runs.length) ??
    wordLengthError(blocks.map(visibleText).join('\n'))
  );
}

/** Blocks without text show some of their attributes, such as the name of a file. */
const visibleText = (block: PostBlock) => plainText(block) || JSON.stringify({ ...block, url: '' });

const blockCountError = (blocks: number) =>
  blocks > MAX_BLOCKS ? `内容有 ${blocks} 段，最多 ${MAX_BLOCKS} 段，请分成几篇` : undefined;

const runCountError = (runs: number) =>
  runs > MAX_RUNS
    ? `内容有 ${runs} 处不同的格式，最多 ${MAX_RUNS} 处，请减少格式或分成几篇`
    : undefined;

export const fileCountError = (files: number) =>
  files > MAX_FILES ? `内容有 ${files} 个图片和音频，最多 ${MAX_FILES} 个，请分成几篇` : undefined;

const chartCountError = (charts: number) =>
  charts > MAX_CHARTS ? `内容有 ${charts} 个排盘，最多 ${MAX_CHARTS} 个，请分成几篇` : undefined;

const WORD_BREAK = /(?!\p{M})[\s\p{P}\p{Script=Han}]/u; // two Han characters are combining marks

/**
 * Checks only the last word break in each thousand characters, because checking every word would be
 * slow.
 */
export function wordLengthError(text: string): string | undefined {
  const isBreak = (at: number) => WORD_BREAK.test(String.fromCodePoint(text.codePointAt(at)!));
  for (let start = 0; start + MAX_WORD_LENGTH < text.length; ) {
    let at = start + MAX_WORD_LENGTH;
    while (at >= start && !isBreak(at)) at--;
    if (at < start) {
      let end = start + MAX_WORD_LENGTH;
      while (end < text.length && !isBreak(end)) end++;
      return `有 ${end - start} 个字符连在一起，最多 ${MAX_WORD_LENGTH} 个，请用空格分开`;
    }
    start = at + 1;
  }
}
