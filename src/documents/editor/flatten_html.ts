// Web pages, emails and office programs copy nested elements. Each is one of three kinds: a block
// determines the type of its lines, a line element only starts its own line, and all others style
// the characters in them.

const BLOCKS = 'h1, h2, h3, h4, h5, h6, blockquote, aside, li, p[style*="mso-list:"]';
const LINES = `address, article, body, caption, center, dd, details, div, dl, dt, fieldset, figcaption, figure, footer, form,
  header, html, main, nav, ol, p, pre, section, summary, table, tbody, td, tfoot, th, thead, tr, ul,
  [style*="display: block"], [style*="display:block"]`;
const ATOMIC = 'hr, [data-block]';
/** The number or bullet that word processors insert before a list item. */
const MARKER = '[style*="mso-list:Ignore" i]';
const IGNORED = `head, noscript, object, script, style, template, title, br.Apple-interchange-newline, ${MARKER}`;

/** A line break in the HTML source between Chinese characters, where it isn't a space. */
const SOURCE_LINE_BREAK =
  /([\u3000-\u9fff\uff00-\uffef])[ \t]*\r?\n[ \t]*(?=[\u3000-\u9fff\uff00-\uffef])/g;

/** Flattens pasted HTML to a list of blocks like ours. */
export function flattenHtml(pasted: Node): DocumentFragment {
  const text = new HtmlFlattener(pasted.ownerDocument!);
  text.read(pasted, { styles: [], preservesWhitespace: false });
  text.endLine();
  text.endBlock();
  return text.blocks;
}

/** Properties that the text in an element inherits. */
interface Context {
  block?: Block;
  styles: readonly Element[];
  preservesWhitespace: boolean;
  /** Set in a table row, whose cells share a line. */
  isRow?: boolean;
}

interface Block {
  element: Element;
  /**
   * Set after a nested list or heading. Later text is a paragraph, because an item has one marker.
   */
  hasNestedBlock?: boolean;
}

class HtmlFlattener {
  readonly blocks: DocumentFragment;
  /**
   * The element that receives lines, and the pasted block that it represents, unless that is a
   * paragraph.
   */
  private open?: { block?: Element; element: Element };
  /** Number of blank lines since the last text in it. */
  private blankLines = 0;
  private line?: { block?: Element; content: Node[] };
  /** Number of finished lines. */
  private lines = 0;
  /** Whether the line merely follows a line break. */
  private isContinued = false;
  /** Prefix of the next text: the number of an item, or the gap between two cells. */
  private lead = '';

  private readonly whitespaceSpan: Element;

  constructor(private readonly document: Document) {
    this.blocks = document.createDocumentFragment();
    const span = document.createElement('span');
    span.style.whiteSpace = 'pre';
    this.whitespaceSpan = span;
  }

  read(parent: Node, context: Context) {
    for (const child of parent.childNodes) {
      if (child instanceof Text) this.readText(child.data, context);
      else if (child instanceof Element && !child.matches(IGNORED)) {
        this.readElement(child, context);
      }
    }
  }

  private readElement(element: Element, around: Context) {
    if (element.matches('br')) return this.breakLine(around);
    const context = {
      ...around,
      preservesWhitespace: preservesWhitespace(element) ?? around.preservesWhitespace,
    };
    const isStyle = !element.matches(`${BLOCKS}, ${LINES}, ${ATOMIC}`);
    if (isStyle) return this.read(element, { ...context, styles: [...context.styles, element] });
    if (context.isRow) return this.read(element, context);
    this.endLine();
    const before = this.lines;
    if (element.matches(ATOMIC)) this.copyElement(element);
    else if (element instanceof HTMLTableRowElement && !isLayoutRow(element)) {
      this.readCells(element, context);
    } else if (element.matches(BLOCKS)) this.readBlock(element, context);
    else this.read(element, context);
    this.endLine();
    if (element.matches('p') && this.lines === before) this.putLine(context.block?.element, []);
  }

  private copyElement(element: Element) {
    this.endBlock();
    this.blocks.append(element.cloneNode());
  }

  private readBlock(element: Element, context: Context) {
    if (context.block?.element.matches('li')) context.block.hasNestedBlock = true;
    const list = element.parentElement;
    if (!(list instanceof HTMLOListElement && isContinuedList(list))) {
      return this.read(element, { ...context, block: { element } });
    }
    this.lead = `${list.start++}. `;
    this.read(element, context);
    this.lead = '';
  }

  private readCells(row: HTMLTableRowElement, context: Context) {
    for (const [i, cell] of [...row.cells].entries()) {
      if (i) this.lead += '\u3000';
      this.read(cell, { ...context, isRow: true });
    }
    this.lead = '';
  }

  private readText(text: string, context: Context) {
    const isBetweenLines = !this.line && !this.isContinued && !/[^ \t\r\n\f]/.test(text);
    if (isBetweenLines) return;
    const lines = context.preservesWhitespace
      ? text.split(/\r?\n/)
      : [text.replace(SOURCE_LINE_BREAK, '$1')];
    for (const [i, line] of lines.entries()) {
      if (i) this.breakLine(context);
      this.write(line, context);
    }
  }

  private write(text: string, context: Context) {
    const trimmed =
      this.line || context.preservesWhitespace ? text : text.replace(/^[ \t\r\n\f]+/, '');
    if (!trimmed) return;
    this.line ??= lineIn(context);
    if (this.lead) this.line.content.push(this.document.createTextNode(this.lead));
    this.lead = '';
    const styles = context.preservesWhitespace
      ? [...context.styles, this.whitespaceSpan]
      : context.styles;
    const styled = styles.reduceRight<Node>((inner, style) => {
      const around = style.cloneNode();
      around.appendChild(inner);
      return around;
    }, this.document.createTextNode(trimmed));
    this.line.content.push(styled);
  }

  private breakLine(context: Context) {
    this.line ??= lineIn(context);
    this.endLine();
    this.isContinued = true;
  }

  endLine() {
    if (this.line) {
      const { block, content } = this.line;
      this.putLine(block, content.some(({ textContent }) => textContent!.trim()) ? content : []);
    }
    this.line = undefined;
    this.isContinued = false;
  }

  private putLine(block: Element | undefined, content: readonly Node[]) {
    this.lines++;
    const isPart = this.open && this.open.block === block && (block || this.isContinued);
    if (isPart && !content.length) {
      this.blankLines++;
      return;
    }
    if (isPart) {
      for (let i = 0; i <= this.blankLines; i++) {
        this.open!.element.append(this.document.createElement('br'));
      }
    } else {
      this.endBlock();
    }
    this.blankLines = 0;
    if (block && !content.length) return;
    this.open ??= { block, element: this.newBlock(block) };
    for (const node of content) this.open.element.append(node);
  }

  /** Drops trailing blank lines, unless the block is a paragraph. */
  endBlock() {
    if (!this.open?.block) {
      for (let i = 0; i < this.blankLines; i++) this.newBlock();
    }
    this.open = undefined;
    this.blankLines = 0;
  }

  private newBlock(pasted?: Element): Element {
    if (pasted?.matches('li, p')) {
      const list = this.document.createElement(listOf(pasted));
      const item = this.document.createElement('li');
      list.append(item);
      this.blocks.append(list);
      return item;
    }
    const block = pasted ? (pasted.cloneNode() as Element) : this.document.createElement('p');
    this.blocks.append(block);
    return block;
  }
}

const lineIn = ({ block }: Context) => ({
  block: block?.hasNestedBlock ? undefined : block?.element,
  content: [],
});

/** Whether the element's own style preserves whitespace; undefined if it has none. */
function preservesWhitespace(element: Element): boolean | undefined {
  const [, value] =
    /white-space(?:-collapse)?:\s*(\w+)/.exec(element.getAttribute('style') ?? '') ?? [];
  return value ? /^(pre|break)/.test(value) : element.matches('pre') || undefined;
}

/** Many emails and web pages use tables for layout. */
const isLayoutRow = (row: Element) =>
  row.querySelector(`table, ${BLOCKS}, :is(p, div) ~ :is(p, div)`) !== null;

/** A list that continues after a paragraph would restart here, so its numbers become text. */
const isContinuedList = (list: HTMLOListElement) =>
  list.start > 1 && !list.previousElementSibling?.matches('ol, ul');

/**
 * A number, or a letter with a dot or bracket. A letter by itself is a bullet, which some fonts
 * draw in its place.
 */
const NUMBERING = /[\p{N}一二三四五六七八九十]|\p{L}[^\p{L}\s]/u;

function listOf(item: Element): 'ol' | 'ul' {
  const isNumbered = item.matches('p')
    ? NUMBERING.test(item.querySelector(MARKER)?.textContent ?? '')
    : item.matches('ol > *');
  return isNumbered ? 'ol' : 'ul';
}
