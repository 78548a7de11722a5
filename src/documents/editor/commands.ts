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
import { type Command, type EditorState, Plugin, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { digestOf } from '../../app/digest';
import { emptyParagraph, newBlockId, type PostBlock } from '../blocks';
import { toNode } from './convert';
import { schema } from './schema';
import { OWN_UNDO_GROUP } from './undo_groups';

const { paragraph, quote, highlight, bulletedList, numberedList, lineBreak } = schema.nodes;

export const isList = (type: NodeType) => type === bulletedList || type === numberedList;

/** Whether a new line stays in the block. */
export const allowsLineBreaks = (type: NodeType) => type === quote || type === highlight;

interface BlockPlace {
  node: Node;
  index: number;
  start: number;
  end: number;
}

/** The block with the caret, or the first of those selected. */
export const selectedBlock = ({ doc, selection }: EditorState) => blockAtPosition(doc, selection.from);

export function blockAtPosition(doc: Node, position: number): BlockPlace {
  const $position = doc.resolve(position);
  const index = Math.min($position.index(0), doc.childCount - 1);
  const start = $position.posAtIndex(index, 0);
  const node = doc.child(index);
  return { node, index, start, end: start + node.nodeSize };
}

/** A new paragraph; a list goes on until an empty item, a quote and a highlighted box until an empty line. */
export const splitBlock: Command = (state, dispatch) => {
  const { node, end } = selectedBlock(state);
  const { $from, empty } = state.selection;
  if (isList(node.type) && !node.content.size) return toParagraph(state, dispatch);
  if (!allowsLineBreaks(node.type)) return chainCommands(createParagraphNear, splitText)(state, dispatch);
  const leaves = empty && $from.pos === end - 1 && $from.nodeBefore?.type === lineBreak;
  if (!leaves) return insertLineBreak(state, dispatch);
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

/** An empty paragraph above or below the block with the caret, whose text stays whole. */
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
 * At the start of a block. An empty block goes and the caret moves to the end of the one before; a block with text
 * first becomes a paragraph, then joins the one before. A picture or card before the caret is selected first.
 */
export const backspace: Command = (state, dispatch) => {
  const { selection } = state;
  if (!(selection instanceof TextSelection) || !selection.empty || selection.$from.parentOffset > 0) return false;
  const { node, index } = selectedBlock(state);
  const isPlain = node.type === paragraph;
  if (index === 0) return isPlain || toParagraph(state, dispatch);
  if (!node.content.size) return removeBlock(-1)(state, dispatch);
  if (!isPlain) return toParagraph(state, dispatch);
  return (state.doc.child(index - 1).isAtom ? selectNodeBackward : joinBackward)(state, dispatch);
};

/** Delete selects a picture or card behind the caret, too, before it goes. */
export const deleteForward: Command = (state, dispatch, view) =>
  Boolean(state.doc.maybeChild(selectedBlock(state).index + 1)?.isAtom) && selectNodeForward(state, dispatch, view);

/** Removes the selected blocks. The caret goes to the block behind (1) or before (-1), where there is one. */
export const removeBlock =
  (towards: 1 | -1 = 1): Command =>
  (state, dispatch) => {
    const { doc, tr } = state;
    const [{ start }, end] = [selectedBlock(state), endOfSelection(state)];
    if (end - start === doc.content.size) tr.replaceWith(start, end, toNode(emptyParagraph()));
    else tr.delete(start, end);
    dispatch?.(tr.setSelection(Selection.near(tr.doc.resolve(start), towards)).scrollIntoView());
    return true;
  };

function endOfSelection({ doc, selection: { $to, empty } }: EditorState): number {
  const onlyBegins = !empty && $to.depth > 0 && $to.parentOffset === 0; // nothing of it is selected yet
  return onlyBegins ? $to.before() : blockAtPosition(doc, $to.pos - 1).end;
}

/**
 * Where blocks go that are asked for at the caret: to the place of an empty paragraph, else behind the block. It moves
 * with the text, so that they still get there when they come late.
 */
export function insertPosition(state: EditorState): number {
  const { node, start, end } = selectedBlock(state);
  if (!node.isTextblock) return end;
  return isBlank(node) ? start : state.selection.from;
}

const isBlank = (node?: Node | null) => node?.type === paragraph && !node.content.size;

/**
 * Puts blocks into their place. A caret that stands there goes to where writing goes on, in a new text block or behind
 * what is no text; one that has moved on stays.
 */
export function insertBlocks(state: EditorState, blocks: PostBlock[], place = insertPosition(state)): Transaction {
  const $place = state.doc.resolve(place);
  const from = $place.depth ? $place.after(1) : place;
  const end = !$place.depth && isBlank($place.nodeAfter) ? from + $place.nodeAfter!.nodeSize : from;
  const content = Fragment.from(blocks.map(toNode));
  const tr = state.tr.replaceWith(from, end, content).setMeta(OWN_UNDO_GROUP, true);
  if (place !== insertPosition(state)) return tr;
  const after = from + content.size;
  if (content.lastChild!.isTextblock) return tr.setSelection(TextSelection.create(tr.doc, after - 1)).scrollIntoView();
  if (!tr.doc.resolve(after).nodeAfter?.isTextblock) return addParagraph(tr, after);
  return tr.setSelection(TextSelection.create(tr.doc, after + 1)).scrollIntoView();
}

/** Gives a file its size or length in all blocks that show it, or removes them. It is no step to be undone. */
export function updateFileBlocks({ doc, tr }: EditorState, address: string, measure?: object): Transaction {
  const showsIt = ({ attrs }: Node) => attrs.block?.url === address;
  if (!measure && doc.children.every(showsIt)) tr.insert(doc.content.size, toNode(emptyParagraph()));
  doc.forEach((node, start) => {
    if (!showsIt(node)) return;
    if (measure) tr.setNodeAttribute(start, 'block', { ...node.attrs.block, ...measure });
    else tr.delete(tr.mapping.map(start), tr.mapping.map(start + node.nodeSize));
  });
  return tr.setMeta('addToHistory', false);
}

/** Marks a change that the user didn't make here. */
export const REMOTE_CHANGE = 'from elsewhere';

/** Puts another text in the place of this one, as far as they differ. The caret stays in its block. */
export function applyDiff(state: EditorState, other: Node): Transaction {
  const { doc, tr, selection } = state;
  const [before, after] = [doc.children, other.children];
  const fewer = Math.min(before.length, after.length);
  let [first, last] = [0, 0]; // how many blocks are the same at the beginning and at the end
  while (first < fewer && before[first].eq(after[first])) first++;
  while (last < fewer - first && before.at(-1 - last)!.eq(after.at(-1 - last)!)) last++;
  const [from, to] = [first, before.length - last].map((index) => doc.resolve(0).posAtIndex(index));
  tr.replaceWith(from, to, after.slice(first, after.length - last));
  const { node, start } = selectedBlock(state);
  tr.doc.forEach((block, position) => {
    const hasCaret = block.isTextblock && block.attrs.id === node.attrs.id && start >= from && start < to;
    if (!hasCaret) return;
    const caret = position + Math.min(selection.from - start, block.nodeSize - 1);
    tr.setSelection(TextSelection.create(tr.doc, caret));
  });
  return tr.setMeta(REMOTE_CHANGE, true).setMeta('addToHistory', false);
}

/** Makes the selected blocks items of a list, or paragraphs again when all of them are. */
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

/** Takes the style away only when all the selected text has it. */
export const toggleStyle = (name: InlineStyle) => toggleMark(schema.marks[name], null, { removeWhenPresent: false });

/** Sets an attribute on every selected block that has it. */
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
 * Blocks that were split or pasted get an id of their own. The same text gets the same one on each device, so that what
 * was split on two of them is known to be one when their notes are joined: a text keeps its id where Enter puts an empty
 * line before it, and the id of what is split off is made of its words.
 */
export const uniqueIds = new Plugin({
  appendTransaction(transactions, _before, { doc, tr, storedMarks }) {
    if (!transactions.some(({ docChanged }) => docChanged)) return null;
    const idsOfTexts = new Set(doc.children.flatMap(({ attrs, content }) => (content.size ? attrs.id : [])));
    const taken = new Set<string>();
    doc.forEach((block, pos) => {
      const { id } = block.attrs;
      const isText = block.content.size > 0;
      if (!id || taken.has(id) || (!isText && idsOfTexts.has(id))) {
        const ofWords = digestOf(id + block.textContent);
        tr.setNodeAttribute(pos, 'id', id && isText && !idsOfTexts.has(ofWords) ? ofWords : newBlockId());
        idsOfTexts.add(ofWords);
      } else taken.add(id);
    });
    return tr.docChanged ? tr.setStoredMarks(storedMarks) : null;
  },
});
