import { type ComponentType, createElement, memo, type ReactElement, useEffect, useState } from 'react';
import { AudioBlockPlayer } from './audio_block';
import { type AtomicBlock, DEFAULT_HIGHLIGHT, type DivinationRecordBlock, type PostBlock, plainText } from './blocks';
import { backgroundStyle } from './color';
import styles from './document.module.css';
import { ImageBlockView } from './image_block';
import type { PostDocument } from './post_document';
import { RichText } from './rich_text';
import { MentionBlockView, TopicBlockView } from './tag_blocks';

/** Shows a saved chart inside a document. Whoever shows documents hands it in, for charts lie beyond this folder. */
export type RecordCard = ComponentType<{ block: DivinationRecordBlock; readOnly: boolean }>;

interface PostDocumentViewProps {
  document: PostDocument;
  padding?: 0 | 16;
  recordCard?: RecordCard;
}

/** A document laid out for reading. */
export function PostDocumentView({ document, padding = 0, recordCard }: PostDocumentViewProps) {
  return (
    <div className={styles.document} style={{ padding }}>
      {useIncrementalBlocks(document.blocks).map((block) => (
        <BlockView key={block.id} block={block} recordCard={recordCard} />
      ))}
    </div>
  );
}

const CHARACTERS_PER_FRAME = 10_000;
const BLOCKS_PER_FRAME = 300;

/** The blocks that are there by now. A long text comes in parts, from the top: all of it would hold the window up. */
function useIncrementalBlocks(blocks: readonly PostBlock[]): readonly PostBlock[] {
  const [start, setStart] = useState(0);
  let end = start;
  for (let length = 0; end < blocks.length && end < start + BLOCKS_PER_FRAME && length < CHARACTERS_PER_FRAME; end++)
    length += plainText(blocks[end]).length;
  useEffect(() => {
    if (end >= blocks.length) return;
    const frame = requestAnimationFrame(() => setStart(end)); // several parts within a frame would be laid out as one
    return () => cancelAnimationFrame(frame);
  }, [end, blocks.length]);
  return blocks.slice(0, end);
}

const BlockView = memo(function BlockView({ block, recordCard }: { block: PostBlock; recordCard?: RecordCard }) {
  if (!('runs' in block)) return <AtomicBlockView block={block} recordCard={recordCard} readOnly />;
  const text = <RichText runs={block.runs} />;
  const textAlign =
    'align' in block && /^(center|right)$/.test(block.align ?? '') ? (block.align as 'center') : undefined;
  switch (block.kind) {
    case 'heading':
      return createElement(`h${block.level}`, { style: { textAlign } }, text);
    case 'quote':
      return <blockquote style={{ textAlign }}>{text}</blockquote>;
    case 'bulletedList':
      return (
        <ul>
          <li>{text}</li>
        </ul>
      );
    case 'numberedList':
      return (
        <ol>
          <li>{text}</li>
        </ol>
      );
    case 'highlight':
      return <aside style={{ ...backgroundStyle(block.backgroundColor, DEFAULT_HIGHLIGHT), textAlign }}>{text}</aside>;
    case 'paragraph':
      return <p style={{ textAlign }}>{text}</p>;
  }
});

interface AtomicBlockProps {
  block: AtomicBlock;
  recordCard?: RecordCard;
  readOnly: boolean;
}

/** A block that isn't text, as readers and writers see it. */
export function AtomicBlockView({ block, recordCard: Card, readOnly }: AtomicBlockProps): ReactElement {
  switch (block.kind) {
    case 'divider':
      return <hr />;
    case 'image':
      return <ImageBlockView block={block} />;
    case 'audio':
      return <AudioBlockPlayer key={block.duration} block={block} />; // a writer's is known a moment later
    case 'topic':
      return <TopicBlockView block={block} />;
    case 'mention':
      return <MentionBlockView block={block} />;
    case 'divinationRecord':
      return Card ? <Card block={block} readOnly={readOnly} /> : <p>{block.title}</p>;
  }
}
