import { shortened } from '../../app/ui/shortened';
import { isTextBlock, type PostBlock, plainText } from '../../documents/blocks';

const LONGEST = 150;

/** What a card shows of a post: its first two texts. */
export function excerptOf(blocks: readonly PostBlock[]): string {
  const texts = blocks.filter(isTextBlock).slice(0, 2).map(plainText);
  return shortened(texts.filter(Boolean).join('\n'), LONGEST);
}

export const firstPicture = (blocks: readonly PostBlock[]) => blocks.find((block) => block.kind === 'image')?.url;
