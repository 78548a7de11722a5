import { isTextBlock, type PostBlock } from './blocks';

/** Far more than people write, and what the devices of readers show without a stop. */
const MOST_BLOCKS = 3000;
const MOST_RUNS = 10_000;
/** What lists show of a title. */
export const LONGEST_TITLE = 200;
const MOST_FILES = 500;

/** Why a text is too much to be published; the empty text when it isn't. */
export function sizeProblem(blocks: readonly PostBlock[]): string {
  const runs = blocks.reduce((sum, block) => sum + (isTextBlock(block) ? block.runs.length : 0), 0);
  const isColourful = runs > MOST_RUNS;
  return (
    countProblem(blocks.length) ||
    filesProblem(blocks.filter((block) => 'url' in block).length) ||
    (isColourful ? `内容有 ${runs} 处不同的格式，最多 ${MOST_RUNS} 处，请减少格式或分成几篇` : '')
  );
}

export const filesProblem = (files: number) =>
  files > MOST_FILES ? `内容有 ${files} 个图片和音频，最多 ${MOST_FILES} 个，请分成几篇` : '';

export function titleProblem(title: string): string {
  const signs = [...title.trim()].length;
  return signs > LONGEST_TITLE ? `标题有 ${signs} 字，最多 ${LONGEST_TITLE} 字，请缩短` : '';
}

/** The same where only the number of blocks is known. */
export const countProblem = (blocks: number) =>
  blocks > MOST_BLOCKS ? `内容有 ${blocks} 段，最多 ${MOST_BLOCKS} 段，请分成几篇` : '';
