import {
  type ComponentType,
  createElement,
  memo,
  type ReactElement,
  useEffect,
  useState,
} from 'react';
import { AudioBlockPlayer } from './audio_block';
import {
  type AtomicBlock,
  DEFAULT_HIGHLIGHT_BLOCK_COLOR,
  type DivinationRecordBlock,
  type PostBlock,
  plainText,
} from './blocks';
import { backgroundStyle } from './color';
import styles from './document.module.css';
import { ImageBlockView } from './image_block';
import type { PostDocument } from './post_document';
import { RichText } from './rich_text';
import { MentionBlockView, TopicBlockView } from './tag_blocks';

/**
 * Renders a saved chart inside a document. Callers pass it in, because this folder is in a lower
 * layer than the charts.
 */
export type RecordCard = ComponentType<{ block: DivinationRecordBlock; readOnly: boolean }>;

interface PostDocumentViewProps {
  document: PostDocument;
  padding?: 0 | 16;
  recordCard?: RecordCard;
}

/** Renders a document for reading. */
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

/**
 * Returns the blocks to render so far. Long documents are rendered in batches from the top, so as
 * not to block the UI.
 */
function useIncrementalBlocks(blocks: readonly PostBlock[]): readonly PostBlock[] {
  const [start, setStart] = useState(0);
  let end = start;
  for (
    let length = 0;
    end < blocks.length && end < start + BLOCKS_PER_FRAME && length < CHARACTERS_PER_FRAME;
    end++
  ) {
    length += plainText(blocks[end]).length;
  }
  useEffect(() => {
    if (end >= blocks.length) return;
    // Several batches in a frame would be laid out as one.
    const frame = requestAnimationFrame(() => setStart(end));
    return () => cancelAnimationFrame(frame);
  }, [end, blocks.length]);
  return blocks.slice(0, end);
}

const BlockView = memo(function BlockView({
  block,
  recordCard,
}: {
  block: PostBlock;
  recordCard?: RecordCard;
}) {
  if (!('runs' in block)) return <AtomicBlockView block={block} recordCard={recordCard} readOnly />;
  const text = <RichText runs={block.runs} />;
  const textAlign =
    'align' in block && /^(center|right)$/.test(block.align ?? '')
      ? (block.align as 'center')
      : undefined;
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
      return (
        <aside
          style={{
            ...backgroundStyle(block.backgroundColor, DEFAULT_HIGHLIGHT_BLOCK_COLOR),
            textAlign,
          }}
        >
          {text}
        </aside>
      );
    case 'paragraph':
      return <p style={{ textAlign }}>{text}</p>;
  }
});

interface AtomicBlockProps {
  block: AtomicBlock;
  recordCard?: RecordCard;
  readOnly: boolean;
}

/** Renders a block that isn't text, in the reader and in the editor. */
export function AtomicBlockView({
  block,
  recordCard: Card,
  readOnly,
}: AtomicBlockProps): ReactElement {
  switch (block.kind) {
    case 'divider':
      return <hr />;
    case 'image':
      return <ImageBlockView block={block} />;
    case 'audio':
      // Known a moment later in the editor.
      return <AudioBlockPlayer key={block.duration} block={block} />;
    case 'topic':
      return <TopicBlockView block={block} />;
    case 'mention':
      return <MentionBlockView block={block} />;
    case 'divinationRecord':
      return Card ? <Card block={block} readOnly={readOnly} /> : <p>{block.title}</p>;
  }
}
