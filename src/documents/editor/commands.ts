import {
  chainCommands,
  createParagraphNear,
  joinBackward,
  selectNodeBackward,
  selectNodeForward,
  setBlockType,
  splitBlockAs,
  toggleMark,
} from 'prosemirror-commands';
import { Fragment, type Node, type NodeType } from 'prosemirror-model';
import {
  type Command,
  type EditorState,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import { md5Of } from '../../app/md5_of';
import { emptyParagraph, newBlockId, type PostBlock } from '../blocks';
import { toNode } from './convert';
import { schema } from './schema';
import { OWN_UNDO_GROUP } from './undo_groups';

const { paragraph, quote, highlight, bulletedList, numberedList, lineBreak } = schema.nodes;

export const isList = (type: NodeType) => type === bulletedList || type === numberedList;

/** Whether Enter inserts a line break in the block. */
export const breaksLineOnEnter = (type: NodeType) => type === quote || type === highlight;

interface BlockRange {
  node: Node;
  index: number;
  start: number;
  end: number;
}

/** Returns the block with the caret, or the first selected one. */
export const selectedBlock = ({ doc, selection }: EditorState) =>
  blockAtPosition(doc, selection.from);

export function blockAtPosition(doc: Node, position: number): BlockRange {
  const $position = doc.resolve(position);
  const index = Math.min($position.index(0), doc.childCount - 1);
  const start = $position.posAtIndex(index, 0);
  const node = doc.child(index);
  return { node, index, start, end: start + node.nodeSize };
}

/**
 * Handles Enter: starts a new paragraph, item or line. An empty item ends a list, an empty line a
 * quote or highlighted box.
 */
export const splitBlock: Command = (state, dispatch) => {
  const { node, end } = selectedBlock(state);
  const { $from, empty } = state.selection;
  if (isList(node.type) && !node.content.size) return toParagraph(state, dispatch);
  if (!breaksLineOnEnter(node.type)) {
    return chainCommands(createParagraphNear, splitText)(state, dispatch);
  }
  const isLeaving = empty && $from.pos === end - 1 && $from.nodeBefore?.type === lineBreak;
  if (!isLeaving) return insertLineBreak(state, dispatch);
  dispatch?.(addParagraph(state.tr.delete($from.pos - 1, $from.pos), end - 1));
  return true;
};

const splitText: Command = (state, dispatch) => {
  const marks = state.storedMarks ?? state.selection.$from.marks();
  const split = splitBlockAs((node, atEnd) => {
    if (isList(node.type)) return { type: node.type };
    return atEnd ? { type: paragraph, attrs: { align: node.attrs.align } } : null;
  });
  return split(state, dispatch && ((tr) => dispatch(tr.ensureMarks(marks))));
};

export const insertLineBreak: Command = (state, dispatch) => {
  if (!state.selection.$from.parent.inlineContent) return false;
  const marks = state.storedMarks ?? state.selection.$from.marks();
  dispatch?.(
    state.tr
      .replaceSelectionWith(lineBreak.create(null, null, marks), false)
      .ensureMarks(marks)
      .scrollIntoView(),
  );
  return true;
};

/** Inserts an empty paragraph above or below the block with the caret, without splitting it. */
export const insertParagraph =
  (side: 'above' | 'below'): Command =>
  (state, dispatch) => {
    const { start, end } = selectedBlock(state);
    dispatch?.(addParagraph(state.tr, side === 'above' ? start : end));
    return true;
  };

function addParagraph(tr: Transaction, at: number): Transaction {
  tr.insert(at, toNode(emptyParagraph()));
  return tr.setSelection(TextSelection.create(tr.doc, at + 1)).scrollIntoView();
}

const toParagraph: Command = (state, dispatch) => {
  const { node, start } = selectedBlock(state);
  dispatch?.(state.tr.setNodeMarkup(start, paragraph, { id: node.attrs.id }));
  return true;
};

/**
 * Handles Backspace at the start of a block. Removes an empty block and moves the caret to the end
 * of the previous one. Turns a block with text into a paragraph, then joins it to the previous one.
 * Selects an image or card before the caret first.
 */
export const backspace: Command = (state, dispatch) => {
  const { selection } = state;
  if (
    !(selection instanceof TextSelection) ||
    !selection.empty ||
    selection.$from.parentOffset > 0
  ) {
    return false;
  }
  const { node, index } = selectedBlock(state);
  const isPlain = node.type === paragraph;
  if (index === 0) return isPlain || toParagraph(state, dispatch);
  if (!node.content.size) return removeSelectedBlocks(-1)(state, dispatch);
  if (!isPlain) return toParagraph(state, dispatch);
  return (state.doc.child(index - 1).isAtom ? selectNodeBackward : joinBackward)(state, dispatch);
};

/** Handles Delete before an image or card, which is selected before it is removed. */
export const selectNextAtomicBlock: Command = (state, dispatch, view) =>
  Boolean(state.doc.maybeChild(selectedBlock(state).index + 1)?.isAtom) &&
  selectNodeForward(state, dispatch, view);

/** Removes the selected blocks. The caret moves to the next (1) or previous (-1) block, if any. */
export const removeSelectedBlocks =
  (direction: 1 | -1 = 1): Command =>
  (state, dispatch) => {
    const { doc, tr } = state;
    const { start } = selectedBlock(state);
    const end = endOfSelection(state);
    if (end - start === doc.content.size) tr.replaceWith(start, end, toNode(emptyParagraph()));
    else tr.delete(start, end);
    dispatch?.(tr.setSelection(Selection.near(tr.doc.resolve(start), direction)).scrollIntoView());
    return true;
  };

function endOfSelection({ doc, selection: { $to, empty } }: EditorState): number {
  // No text of that block is selected.
  const endsAtBlockStart = !empty && $to.depth > 0 && $to.parentOffset === 0;
  return endsAtBlockStart ? $to.before() : blockAtPosition(doc, $to.pos - 1).end;
}

/**
 * Returns where blocks requested at the caret are inserted: in place of an empty paragraph, else
 * after the block. Callers map the position through later changes for blocks that arrive late.
 */
export function insertPosition(state: EditorState): number {
  const { node, start, end } = selectedBlock(state);
  if (!node.isTextblock) return end;
  return isBlank(node) ? start : state.selection.from;
}

const isBlank = (node?: Node | null) => node?.type === paragraph && !node.content.size;

/**
 * Inserts blocks. A caret at that position moves to where the user types next, into a text block or
 * after other blocks; a caret that has moved on stays.
 */
export function insertBlocks(
  state: EditorState,
  blocks: PostBlock[],
  position = insertPosition(state),
): Transaction {
  const $position = state.doc.resolve(position);
  const from = $position.depth ? $position.after(1) : position;
  const end =
    !$position.depth && isBlank($position.nodeAfter) ? from + $position.nodeAfter!.nodeSize : from;
  const content = Fragment.from(blocks.map(toNode));
  const tr = state.tr.replaceWith(from, end, content).setMeta(OWN_UNDO_GROUP, true);
  if (position !== insertPosition(state)) return tr;
  const after = from + content.size;
  if (content.lastChild!.isTextblock) {
    return tr.setSelection(TextSelection.create(tr.doc, after - 1)).scrollIntoView();
  }
  if (!tr.doc.resolve(after).nodeAfter?.isTextblock) return addParagraph(tr, after);
  return tr.setSelection(TextSelection.create(tr.doc, after + 1)).scrollIntoView();
}

/**
 * Sets the size or duration of a file in all blocks that show it, or removes them. Skips the undo
 * history.
 */
export function updateFileBlocks(
  { doc, tr }: EditorState,
  url: string,
  metadata?: object,
): Transaction {
  const showsIt = ({ attrs }: Node) => attrs.block?.url === url;
  doc.forEach((node, start) => {
    if (!showsIt(node)) return;
    if (metadata) tr.setNodeAttribute(start, 'block', { ...node.attrs.block, ...metadata });
    else tr.delete(tr.mapping.map(start), tr.mapping.map(start + node.nodeSize));
  });
  return tr.setMeta('addToHistory', false);
}

/** Marks a change from another tab. */
export const REMOTE_CHANGE = 'remote change';

/** Replaces the blocks that differ from another document. The caret stays in its block. */
export function applyDiff(state: EditorState, other: Node): Transaction {
  const { doc, tr, selection } = state;
  const before = doc.children;
  const after = other.children;
  const minLength = Math.min(before.length, after.length);
  let equalAtStart = 0;
  let equalAtEnd = 0;
  while (equalAtStart < minLength && before[equalAtStart].eq(after[equalAtStart])) equalAtStart++;
  const maxAtEnd = minLength - equalAtStart;
  while (equalAtEnd < maxAtEnd && before.at(-1 - equalAtEnd)!.eq(after.at(-1 - equalAtEnd)!)) {
    equalAtEnd++;
  }
  const from = doc.resolve(0).posAtIndex(equalAtStart);
  const to = doc.resolve(0).posAtIndex(before.length - equalAtEnd);
  tr.replaceWith(from, to, after.slice(equalAtStart, after.length - equalAtEnd));
  const { node, start } = selectedBlock(state);
  tr.doc.forEach((block, position) => {
    const hasCaret =
      block.isTextblock && block.attrs.id === node.attrs.id && start >= from && start < to;
    if (!hasCaret) return;
    const caret = position + Math.min(selection.from - start, block.nodeSize - 1);
    tr.setSelection(TextSelection.create(tr.doc, caret));
  });
  return tr.setMeta(REMOTE_CHANGE, true).setMeta('addToHistory', false);
}

/** Turns the selected blocks into list items, or back into paragraphs if all of them are items. */
export const toggleList =
  (type: NodeType): Command =>
  (state, dispatch, view) => {
    let isList = true;
    state.doc.nodesBetween(state.selection.from, state.selection.to, (node) => {
      isList &&= node.type === type;
      return false;
    });
    return setBlockType(isList ? paragraph : type)(state, dispatch, view);
  };

export type InlineStyle = 'bold' | 'italic' | 'underline' | 'strikethrough';

/** Toggles a style. It is removed only if all selected text has it. */
export const toggleStyle = (name: InlineStyle) =>
  toggleMark(schema.marks[name], null, { removeWhenPresent: false });

/** Sets an attribute on every selected block that supports it. */
export const setBlockAttribute =
  (name: 'align' | 'backgroundColor', value?: string): Command =>
  (state, dispatch) => {
    const { from, to } = state.selection;
    const tr = state.tr;
    state.doc.nodesBetween(from, to, (node, pos) => {
      if (name in node.attrs && node.attrs[name] !== value) tr.setNodeAttribute(pos, name, value);
      return false;
    });
    if (tr.docChanged) dispatch?.(tr);
    return tr.docChanged;
  };

/**
 * Assigns new ids to blocks that were split or pasted. They are deterministic, so that merging
 * recognizes a paragraph that was split on two devices: text keeps its id when Enter inserts an
 * empty line before it, and the id of a part that is split off is derived from its text.
 */
export const uniqueIds = new Plugin({
  appendTransaction(transactions, _before, { doc, tr, storedMarks }) {
    if (!transactions.some(({ docChanged }) => docChanged)) return null;
    const idsOfTexts = new Set(
      doc.children.flatMap(({ attrs, content }) => (content.size ? attrs.id : [])),
    );
    const taken = new Set<string>();
    doc.forEach((block, pos) => {
      const { id } = block.attrs;
      const isText = block.content.size > 0;
      const isUnique = id && !taken.has(id) && (isText || !idsOfTexts.has(id));
      if (isUnique) {
        taken.add(id);
        return;
      }
      const derivedId = md5Of(id + block.textContent);
      const canDerive = id && isText && !idsOfTexts.has(derivedId);
      tr.setNodeAttribute(pos, 'id', canDerive ? derivedId : newBlockId());
      idsOfTexts.add(derivedId);
    });
    return tr.docChanged ? tr.setStoredMarks(storedMarks) : null;
  },
});
