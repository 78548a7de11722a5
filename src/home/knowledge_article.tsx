import { createElement } from 'react';
import type { KnowledgeArticle, KnowledgeBlock, TextRun } from './knowledge';
import styles from './knowledge_article.module.css';

/** An article of the knowledge base, laid out for reading. */
export function KnowledgeArticleView({ article }: { article: KnowledgeArticle }) {
  return (
    <article className={styles.article}>
      {article.blocks.map((block) => (
        <BlockView key={block.id} block={block} />
      ))}
    </article>
  );
}

function BlockView({ block: { type, content } }: { block: KnowledgeBlock }) {
  const { text = [], items = [], level = 1 } = content;
  if (type === 'heading') return createElement(`h${level + 1}`, null, <Runs runs={text} />);
  if (type === 'paragraph') {
    return (
      <p>
        <Runs runs={text} />
      </p>
    );
  }
  if (type === 'topic') {
    return (
      <span className={styles.topic} style={{ '--topic': content.color } as React.CSSProperties}>
        # {content.topicName}
      </span>
    );
  }
  return createElement(
    type === 'numbered_list' ? 'ol' : 'ul',
    null,
    items.map((item, i) => (
      <li key={i}>
        <Runs runs={item.text} />
      </li>
    )),
  );
}

function Runs({ runs }: { runs: TextRun[] }) {
  return runs.map(({ text, styles: marks = [] }, i) => {
    const color = marks.find(({ type }) => type === 'color')?.value;
    const isBold = marks.some(({ type }) => type === 'bold');
    return isBold ? (
      <strong key={i} style={{ color }}>
        {text}
      </strong>
    ) : (
      <span key={i} style={{ color }}>
        {text}
      </span>
    );
  });
}
