import MarkdownIt, { type Token } from 'markdown-it';
import cjkFriendly from 'markdown-it-cjk-friendly';
import { createElement, Fragment, memo, type ReactNode, useState } from 'react';
import styles from './markdown.module.css';

/** Takes no HTML and no pictures: what stands in a text can neither run nor load anything. */
const parser = new MarkdownIt({ html: false, breaks: true }).use(cjkFriendly).disable(['image', 'reference']);

/** A text with its marks as elements. While a text grows, only its last block is read and drawn anew. */
export function Markdown({ text }: { text: string }) {
  const [reader] = useState(() => new GrowingText());
  return (
    <div className={styles.text}>
      {reader.read(text).map(({ tokens }, i) => (
        <Block key={i} tokens={tokens} />
      ))}
    </div>
  );
}

const Block = memo(({ tokens }: { tokens: Token[] }) => <>{elementsOf(tokens)}</>);

interface TextBlock {
  /** Where it begins in the text. */
  start: number;
  tokens: Token[];
}

/** What follows a block can't change those before it. */
class GrowingText {
  private text = '';
  private blocks: TextBlock[] = [];

  read(text: string): TextBlock[] {
    if (text === this.text) return this.blocks;
    const last = text.startsWith(this.text) ? this.blocks.at(-1) : undefined;
    this.blocks = [...(last ? this.blocks.slice(0, -1) : []), ...blocksOf(text, last?.start ?? 0)];
    this.text = text;
    return this.blocks;
  }
}

function blocksOf(text: string, from: number): TextBlock[] {
  const lines = text.slice(from).split('\n');
  const tokens = parser.parse(text.slice(from), {});
  const blocks: TextBlock[] = [];
  for (let at = 0; at < tokens.length; ) {
    const end = endOf(tokens, at);
    const [firstLine] = tokens[at].map!;
    const before = lines.slice(0, firstLine).reduce((length, line) => length + line.length + 1, 0);
    blocks.push({ start: from + before, tokens: tokens.slice(at, end) });
    at = end;
  }
  return blocks;
}

/** Behind the token that closes what opens at `start`. */
function endOf(tokens: readonly Token[], start: number): number {
  const { nesting, level } = tokens[start];
  if (nesting !== 1) return start + 1;
  return tokens.findIndex((token, i) => i > start && token.nesting === -1 && token.level === level) + 1;
}

function elementsOf(tokens: readonly Token[]): ReactNode[] {
  const elements: ReactNode[] = [];
  for (let start = 0; start < tokens.length; ) {
    const end = endOf(tokens, start);
    const token = tokens[start];
    const content = token.nesting === 1 ? elementsOf(tokens.slice(start + 1, end - 1)) : leafOf(token);
    elements.push(token.nesting === 1 ? elementOf(token, content, start) : <Fragment key={start}>{content}</Fragment>);
    start = end;
  }
  return elements;
}

function leafOf(token: Token): ReactNode {
  switch (token.type) {
    case 'inline':
      return elementsOf(token.children ?? []);
    case 'softbreak':
    case 'hardbreak':
      return <br />;
    case 'code_inline':
      return <code>{token.content}</code>;
    case 'fence':
    case 'code_block':
      return <pre>{token.content.trimEnd()}</pre>;
    case 'hr':
      return <hr />;
    default:
      return token.content;
  }
}

function elementOf(token: Token, content: ReactNode, key: number): ReactNode {
  const { tag, hidden } = token;
  if (hidden) return <Fragment key={key}>{content}</Fragment>;
  if (tag === 'a') {
    return (
      <a key={key} href={String(token.attrGet('href'))} target="_blank" rel="noopener noreferrer">
        {content}
      </a>
    );
  }
  if (tag === 'table') {
    return (
      <div key={key} className={styles.table}>
        <table>{content}</table>
      </div>
    );
  }
  if (tag === 'ol') {
    return (
      <ol key={key} start={Number(token.attrGet('start') ?? 1)}>
        {content}
      </ol>
    );
  }
  // The page has its own first headings.
  return createElement(/^h[1-3]$/.test(tag) ? 'h3' : tag, { key }, content);
}
