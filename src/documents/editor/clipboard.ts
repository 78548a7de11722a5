import { DOMParser, Fragment, type ParseOptions, type ResolvedPos, Slice } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import { md5Of } from '../../app/md5_of';
import { ToastService } from '../../app/ui/toast';
import { newBlockId } from '../blocks';
import { breaksLineOnEnter, isList } from './commands';
import { flattenHtml } from './flatten_html';
import { schema } from './schema';

function parsePlainText(text: string, $context: ResolvedPos): Slice {
  const lines = text.replace(/\r\n?/g, '\n').replace(/(?<!\n)\n+$/, '');
  const blocks = lines.split('\n').map((line) => {
    const content = line ? [schema.text(line, $context.marks())] : [];
    return schema.nodes.paragraph.create(null, content);
  });
  return new Slice(Fragment.from(blocks), 1, 1);
}

/** Keeps pasted paragraphs inside a quote or a highlighted box, or makes them items of a list. */
function fitIntoParent(slice: Slice, { parent: { type } }: ResolvedPos): Slice {
  const blocks = slice.content.content;
  if (blocks.some((block) => block.type !== schema.nodes.paragraph)) return slice;
  if (isList(type)) {
    const items = blocks.map(({ attrs, content }) => type.create({ id: attrs.id }, content));
    return new Slice(Fragment.from(items), 1, 1);
  }
  if (!breaksLineOnEnter(type)) return slice;
  const lines = blocks.flatMap(({ children }, i) =>
    i ? [schema.nodes.lineBreak.create(), ...children] : children,
  );
  return new Slice(Fragment.from(lines), 0, 0);
}

/** Parses pasted HTML, after flattening it to a list of blocks unless it is ours. */
const pasteParser = new (class extends DOMParser {
  override parseSlice(dom: Node, options?: ParseOptions) {
    const isOwn = options?.preserveWhitespace && !(dom as Element).querySelector(NESTED_BLOCKS);
    const slice = super.parseSlice(isOwn ? dom : flattenHtml(dom), options);
    const { size, content } = slice.content;
    if (!size || content.some((node) => node.isBlock)) return slice;
    // ProseMirror would wrap bare text in blocks with unchecked attributes from the HTML.
    return new Slice(Fragment.from(schema.nodes.paragraph.create(null, content)), 1, 1);
  }
})(schema, DOMParser.fromSchema(schema).rules);

/**
 * Many sites use ProseMirror, too, which marks their copied HTML like ours. They have paragraphs
 * inside items and cells.
 */
const NESTED_BLOCKS = ':scope * > p, pre';

/**
 * Notifies the user that images were not pasted: they are on other servers, from which this page
 * loads nothing.
 */
function warnAboutImages(data: DataTransfer | null): false {
  const count = countImages(data?.getData('text/html'));
  if (count) ToastService.info(`${count} 张图片没有随文字粘贴，请逐张复制后粘贴`);
  return false;
}

/**
 * Starts a pasted list or heading below the text at the caret. Joined to that paragraph, it would
 * lose its marker.
 */
function keepFirstItem(slice: Slice, { parent }: ResolvedPos): Slice {
  const { content, openEnd } = slice;
  const isPart = content.childCount === 1 || content.firstChild?.type === schema.nodes.paragraph;
  return isPart || !parent.content.size ? slice : new Slice(content, 0, openEnd);
}

/**
 * Assigns new ids to pasted blocks. A dragged block then counts as deleted and inserted, so that
 * merging moves it on other devices, too. Blocks from other programs get ids here because
 * `uniqueIds` would take seconds for thousands of them.
 */
function withNewIds({ content, openStart, openEnd }: Slice): Slice {
  const blocks = content.content.map((node) => {
    if (!node.isBlock) return node;
    const { id } = node.attrs;
    return node.type.create({ ...node.attrs, id: id ? md5Of(id) : newBlockId() }, node.content);
  });
  return new Slice(Fragment.from(blocks), openStart, openEnd);
}

/** Counts the images in pasted HTML, which contains only their URLs and not their data. */
function countImages(html = ''): number {
  const images = new window.DOMParser().parseFromString(html, 'text/html').querySelectorAll('img');
  return [...images].filter(({ width }) => !width || width > MAX_EMOJI_WIDTH).length;
}

/** Images up to this width are emoji and the like. */
const MAX_EMOJI_WIDTH = 32;

/** Converts content pasted from or copied to other programs. */
export const clipboard = new Plugin({
  props: {
    // One line per block.
    clipboardTextSerializer: ({ content }) => content.textBetween(0, content.size, '\n'),
    clipboardTextParser: parsePlainText,
    clipboardParser: pasteParser,
    transformPasted(slice, { state }) {
      const { $from } = state.selection;
      return fitIntoParent(keepFirstItem(withNewIds(slice), $from), $from);
    },
    handlePaste: (_view, event) => warnAboutImages(event.clipboardData),
    handleDrop: (_view, event) => warnAboutImages(event.dataTransfer),
  },
});
