import { type MarkSpec, type NodeSpec, Schema, type TagParseRule } from 'prosemirror-model';
import { type AtomicBlock, DEFAULT_HIGHLIGHT_BLOCK_COLOR } from '../blocks';
import { backgroundStyle, parseHexColor, textColour } from '../color';
import { safeLink } from '../media_url';
import { parseBlock } from '../parse_block';
import { serializeBlock } from '../serialize_block';

const text = (spec: Partial<NodeSpec>): NodeSpec => ({
  group: 'block',
  content: 'inline*',
  ...spec,
});

const alignable = (tag: string): Partial<NodeSpec> => ({
  attrs: { id: { default: '' }, align: { default: undefined } },
  parseDOM: [{ tag, getAttrs: alignOf }],
  toDOM: ({ attrs }) => [tag, alignment(attrs.align), 0],
});

/**
 * ProseMirror's schema of a document: a flat list of blocks. Pasted content keeps its structure and
 * basic styles. Colors and embedded blocks are only parsed from our own attributes, which keeps out
 * foreign styles and remote images.
 */
export const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: text(alignable('p')),
    heading: text({
      attrs: { id: { default: '' }, align: { default: undefined }, level: { default: 1 } },
      defining: true,
      parseDOM: [1, 2, 3, 4, 5, 6].map((level) => ({
        tag: `h${level}`,
        getAttrs: (dom) => ({ ...alignOf(dom), level }),
      })),
      toDOM: ({ attrs }) => [`h${attrs.level}`, alignment(attrs.align), 0],
    }),
    quote: text({ ...alignable('blockquote'), defining: true }),
    bulletedList: text({
      attrs: { id: { default: '' } },
      defining: true,
      parseDOM: [{ tag: 'li' }],
      toDOM: () => ['ul', ['li', 0]],
    }),
    numberedList: text({
      attrs: { id: { default: '' } },
      defining: true,
      parseDOM: [{ tag: 'ol > li', priority: 60 }],
      toDOM: () => ['ol', ['li', 0]],
    }),
    highlight: text({
      attrs: {
        id: { default: '' },
        align: { default: undefined },
        backgroundColor: { default: DEFAULT_HIGHLIGHT_BLOCK_COLOR },
      },
      defining: true,
      parseDOM: [
        {
          tag: 'aside',
          getAttrs: (dom) => ({
            ...alignOf(dom),
            backgroundColor: colorFrom(dom) || DEFAULT_HIGHLIGHT_BLOCK_COLOR,
          }),
        },
      ],
      toDOM: ({ attrs: { align, backgroundColor } }) => {
        const style = styleText(backgroundStyle(backgroundColor, DEFAULT_HIGHLIGHT_BLOCK_COLOR));
        return ['aside', { ...alignment(align, style), 'data-color': backgroundColor }, 0];
      },
    }),
    atomic: {
      group: 'block',
      atom: true,
      draggable: true,
      attrs: { id: { default: '' }, block: {} },
      parseDOM: [
        { tag: 'div[data-block]', getAttrs: parseOwnBlock },
        { tag: 'hr', getAttrs: () => ({ block: { kind: 'divider' } }) },
      ],
      toDOM: ({ attrs: { block } }) => {
        if ('url' in block) copiedFiles.add(block.url);
        return ['div', { 'data-block': JSON.stringify(serializeBlock(block, 0)) }];
      },
    },
    text: { group: 'inline' },
    lineBreak: {
      group: 'inline',
      inline: true,
      selectable: false,
      linebreakReplacement: true,
      parseDOM: [{ tag: 'br' }],
      toDOM: () => ['br'],
      leafText: () => '\n',
    },
  },
  marks: {
    bold: styleMark(['strong', 'b'], ({ fontWeight }) => /^(bold|[6-9]00)$/.test(fontWeight)),
    italic: styleMark(['em', 'i'], ({ fontStyle }) => fontStyle === 'italic'),
    underline: styleMark(['u'], ({ textDecoration }) => textDecoration.includes('underline')),
    strikethrough: styleMark(['s', 'del'], ({ textDecoration }) =>
      textDecoration.includes('line-through'),
    ),
    background: colorMark('highlight', (color) => backgroundStyle(color)),
    color: colorMark('color', (color) => ({ color: textColour(color) })),
    link: {
      attrs: { href: {} },
      inclusive: false,
      parseDOM: [{ tag: 'a[href]', getAttrs: linkOf }],
      toDOM: ({ attrs }) => ['a', { href: safeLink(attrs.href) }, 0],
    },
    mention: tagMark('mention', 'userId', 'nickname'),
    topic: tagMark('topic', 'topicId', 'topicName'),
  },
});

/**
 * Other programs use an element or the style of a span, and some wrap documents in a "b" that isn't
 * bold.
 */
function styleMark(tags: string[], isSet: (style: CSSStyleDeclaration) => boolean): MarkSpec {
  return {
    parseDOM: [
      ...tags.map(
        (tag): TagParseRule => ({
          tag,
          getAttrs: (dom) => dom.style.fontWeight !== 'normal' && null,
        }),
      ),
      { tag: 'span', consuming: false, getAttrs: (dom) => isSet(dom.style) && null },
    ],
    toDOM: () => [tags[0], 0],
  };
}

function colorMark(
  name: string,
  styleOf: (color: string) => Record<string, string | undefined>,
): MarkSpec {
  return {
    attrs: { value: {} },
    parseDOM: [
      {
        tag: `span[data-${name}]`,
        getAttrs: (dom) => ({ value: dom.getAttribute(`data-${name}`) }),
      },
    ],
    toDOM: ({ attrs: { value } }) => [
      'span',
      { [`data-${name}`]: value, style: styleText(styleOf(value)) },
      0,
    ],
  };
}

const styleText = (style: Record<string, string | undefined>) =>
  Object.entries(style)
    .flatMap(([name, value]) => (value ? `${name}: ${value}` : []))
    .join('; ');

/** Defines the name of a mentioned user or topic. Text typed after it doesn't become part of it. */
function tagMark(kind: string, id: string, name: string): MarkSpec {
  return {
    attrs: { [id]: {}, [name]: {} },
    inclusive: false,
    parseDOM: [
      {
        tag: `b[data-tag=${kind}]`,
        priority: 60,
        getAttrs: ({ dataset }) => ({ [id]: dataset.id, [name]: dataset.name }),
      },
    ],
    toDOM: ({ attrs }) => [
      'b',
      { 'data-tag': kind, 'data-id': attrs[id], 'data-name': attrs[name] },
      0,
    ],
  };
}

function alignment(align?: string, style = '') {
  const moved = align === 'center' || align === 'right';
  return moved
    ? { 'data-align': align, style: `text-align: ${align}; ${style}` }
    : { style: style || undefined };
}

function alignOf(dom: HTMLElement) {
  return { align: dom.dataset.align };
}

function linkOf(dom: HTMLElement) {
  const href = safeLink(dom.getAttribute('href'));
  return href ? { href } : false;
}

function colorFrom(dom: HTMLElement) {
  return parseHexColor(dom.dataset.color) && dom.dataset.color;
}

/** URLs of images and recordings that were copied or cut in this tab. */
const copiedFiles = new Set<string>();

/**
 * Parses a block copied from our documents. Accepts only files copied in this tab, stored locally
 * or on our server. An image contained in the text itself could need so much memory that the
 * browser crashes, again at every start, when the unsaved text is restored.
 */
function parseOwnBlock(dom: HTMLElement): ReturnType<NonNullable<TagParseRule['getAttrs']>> {
  try {
    const [block] = parseBlock(JSON.parse(dom.dataset.block!)) as AtomicBlock[];
    const isForeign =
      'url' in block && !copiedFiles.has(block.url) && !/^(local:|\/files\/)/.test(block.url);
    return isForeign || 'runs' in block ? false : { block };
  } catch {
    return false;
  }
}
