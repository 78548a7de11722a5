import { truncate } from '../../app/ui/truncate';
import { isTextBlock, type PostBlock, plainText } from '../../documents/blocks';

const MAX_LENGTH = 150;

/** What a card shows of a post: its first two texts. */
export function excerptOf(blocks: readonly PostBlock[]): string {
  const texts = blocks.filter(isTextBlock).slice(0, 2).map(plainText);
  return truncate(texts.filter(Boolean).join('\n'), MAX_LENGTH);
}

export const firstImageUrl = (blocks: readonly PostBlock[]) => blocks.find((block) => block.kind === 'image')?.url;
