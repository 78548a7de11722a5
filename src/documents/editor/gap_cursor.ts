import {
  AllSelection,
  type Command,
  type EditorState,
  NodeSelection,
  Plugin,
} from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { insertParagraph } from './commands';
import { schema } from './schema';

const GAP_CURSOR = 'gap cursor';

/**
 * Puts text that is typed or pasted while an image or card is selected into a new paragraph below
 * it, instead of replacing it. If the image or card is the first block, the caret can also be
 * placed above it; the plugin state is true while it is there.
 */
export const gapCursor: Plugin<boolean> = new Plugin<boolean>({
  state: {
    init: () => false,
    apply: (change, isActive) =>
      change.getMeta(GAP_CURSOR) ?? (isActive && !change.selectionSet && !change.docChanged),
  },
  props: {
    handleKeyDown(view, event) {
      const isFromInputMethod = event.keyCode === 229;
      const isText = event.key.length === 1 && !event.ctrlKey && !event.metaKey;
      if (isText || isFromInputMethod) insertParagraphBeside(view.state, view.dispatch);
      return event.key === 'Backspace' && hasGapCursor(view.state); // there is nothing before it
    },
    handlePaste(view) {
      insertParagraphBeside(view.state, view.dispatch);
      return false;
    },
    handleDOMEvents: {
      compositionstart: deleteAllBeforeComposition,
      beforeinput: handleKeylessInput,
    },
    decorations(state) {
      if (!hasGapCursor(state)) return null;
      const { nodeSize } = state.doc.firstChild!;
      return DecorationSet.create(state.doc, [
        Decoration.node(0, nodeSize, { 'data-caret-above': '' }),
      ]);
    },
  },
});

export const hasGapCursor = (state: EditorState) => Boolean(gapCursor.getState(state));

const isSelected = ({ selection }: EditorState) =>
  selection instanceof NodeSelection && selection.node.type === schema.nodes.atomic;

/** Inserts an empty paragraph beside a selected image or card, for the text that follows. */
export const insertParagraphBeside: Command = (state, dispatch) =>
  isSelected(state) && insertParagraph(hasGapCursor(state) ? 'above' : 'below')(state, dispatch);

/** Moves the caret above an image or card that is the first block. */
export const moveAboveFirstBlock: Command = ({ doc, tr }, dispatch) => {
  if (doc.firstChild!.type !== schema.nodes.atomic) return false;
  dispatch?.(
    tr.setSelection(NodeSelection.create(doc, 0)).setMeta(GAP_CURSOR, true).scrollIntoView(),
  );
  return true;
};

/**
 * Selects an image or card that is the last block: browsers move the caret to the last text, which
 * is above it.
 */
export const selectLastAtomicBlock: Command = ({ doc, tr }, dispatch) => {
  const { type, nodeSize } = doc.lastChild!;
  if (type !== schema.nodes.atomic) return false;
  dispatch?.(
    tr.setSelection(NodeSelection.create(doc, doc.content.size - nodeSize)).scrollIntoView(),
  );
  return true;
};

/** Moves the caret up from an image or card that is the first block. */
export const enterGapCursor: Command = (state, dispatch) =>
  isSelected(state) &&
  state.selection.from === 0 &&
  !hasGapCursor(state) &&
  moveAboveFirstBlock(state, dispatch);

/** Selects the image or card again. */
export const leaveGapCursor: Command = (state, dispatch) => {
  if (!hasGapCursor(state)) return false;
  dispatch?.(state.tr.setMeta(GAP_CURSOR, false));
  return true;
};

/**
 * Handles dictated text and characters from a palette, which have no key event and would go into
 * the next paragraph.
 */
function handleKeylessInput(view: EditorView, event: InputEvent): boolean {
  if (event.inputType !== 'insertText' || !event.data || !isSelected(view.state)) return false;
  event.preventDefault();
  insertParagraphBeside(view.state, view.dispatch);
  view.dispatch(view.state.tr.insertText(event.data).scrollIntoView());
  return true;
}

/**
 * Firefox would insert composed text that replaces everything beside the blocks, and lose all but
 * its first letter. On a busy page, the state may still select everything although the user has
 * moved the caret since.
 */
function deleteAllBeforeComposition({ state, dispatch }: EditorView) {
  const isCollapsed = document.getSelection()?.isCollapsed;
  if (state.selection instanceof AllSelection && !isCollapsed) dispatch(state.tr.deleteSelection());
}
