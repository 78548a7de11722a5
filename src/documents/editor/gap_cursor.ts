import { AllSelection, type Command, type EditorState, NodeSelection, Plugin } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { insertParagraph } from './commands';
import { schema } from './schema';

const GAP_CURSOR = 'above the first block';

/**
 * Typing and pasting while a picture or card is selected take nothing away: the text goes into a new paragraph below it.
 * Above one that stands first the caret has a place of its own, so that text can begin there, too: the state tells whether
 * it has.
 */
export const gapCursor: Plugin<boolean> = new Plugin<boolean>({
  state: {
    init: () => false,
    apply: (change, isActive) => change.getMeta(GAP_CURSOR) ?? (isActive && !change.selectionSet && !change.docChanged),
  },
  props: {
    handleKeyDown(view, event) {
      const isFromInputMethod = event.keyCode === 229;
      const isText = event.key.length === 1 && !event.ctrlKey && !event.metaKey;
      if (isText || isFromInputMethod) insertParagraphBeside(view.state, view.dispatch);
      return event.key === 'Backspace' && hasGapCursor(view.state); // nothing stands before it
    },
    handlePaste(view) {
      insertParagraphBeside(view.state, view.dispatch);
      return false;
    },
    handleDOMEvents: { compositionstart: deleteAllBeforeComposition, beforeinput: handleKeylessInput },
    decorations(state) {
      if (!hasGapCursor(state)) return null;
      const { nodeSize } = state.doc.firstChild!;
      return DecorationSet.create(state.doc, [Decoration.node(0, nodeSize, { 'data-caret-above': '' })]);
    },
  },
});

export const hasGapCursor = (state: EditorState) => Boolean(gapCursor.getState(state));

const isSelected = ({ selection }: EditorState) =>
  selection instanceof NodeSelection && selection.node.type === schema.nodes.atomic;

/** An empty paragraph for what is about to be written beside a selected picture or card. */
export const insertParagraphBeside: Command = (state, dispatch) =>
  isSelected(state) && insertParagraph(hasGapCursor(state) ? 'above' : 'below')(state, dispatch);

/** To the very beginning, where a picture or card stands first above it. */
export const moveToStart: Command = ({ doc, tr }, dispatch) => {
  if (doc.firstChild!.type !== schema.nodes.atomic) return false;
  dispatch?.(tr.setSelection(NodeSelection.create(doc, 0)).setMeta(GAP_CURSOR, true).scrollIntoView());
  return true;
};

/** One step up from a picture or card that stands first. */
export const enterGapCursor: Command = (state, dispatch) =>
  isSelected(state) && state.selection.from === 0 && !hasGapCursor(state) && moveToStart(state, dispatch);

/** One step down again selects it. */
export const leaveGapCursor: Command = (state, dispatch) => {
  if (!hasGapCursor(state)) return false;
  dispatch?.(state.tr.setMeta(GAP_CURSOR, false));
  return true;
};

/** Spoken text and characters from a palette come without a key; the browser would put them into the next paragraph. */
function handleKeylessInput(view: EditorView, event: InputEvent): boolean {
  if (event.inputType !== 'insertText' || !event.data || !isSelected(view.state)) return false;
  event.preventDefault();
  insertParagraphBeside(view.state, view.dispatch);
  view.dispatch(view.state.tr.insertText(event.data).scrollIntoView());
  return true;
}

/** Firefox would put composed text that replaces everything beside the blocks, and lose all but its first letter. */
function deleteAllBeforeComposition({ state, dispatch }: EditorView) {
  if (state.selection instanceof AllSelection) dispatch(state.tr.deleteSelection());
}
