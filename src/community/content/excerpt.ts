import { truncate } from '../../app/truncate';
import { isTextBlock, type PostBlock, plainText } from '../../documents/blocks';

const MAX_LENGTH = 150;

/** Returns the first two text blocks, which cards show. */
export function excerptOf(blocks: readonly PostBlock[]): string {
  const texts = blocks.filter(isTextBlock).slice(0, 2).map(plainText);
  return truncate(texts.filter(Boolean).join('\n'), MAX_LENGTH);
}

export const firstImageUrl = (blocks: readonly PostBlock[]) =>
  blocks.find((block) => block.kind === 'image')?.url;
