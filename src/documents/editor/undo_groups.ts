import { closeHistory } from 'prosemirror-history';
import type { EditorState, Transaction } from 'prosemirror-state';

const SENTENCE_END = /[。！？…；.!?;]/;

/** Marks a change that is undone separately from the text typed right after it. */
export const OWN_UNDO_GROUP = 'own undo group';

/**
 * Applies a change so that 撤销 reverts about a sentence at a time, however fast the user types: an
 * undo group starts after each sentence and paragraph, where selected text is replaced, and around
 * pasted or inserted content.
 */
export function applyWithUndoGroups(state: EditorState, change: Transaction): EditorState {
  if (!change.docChanged || change.getMeta('history$')) return state.apply(change);
  const { $from, empty } = state.selection;
  const isSeparate = change.getMeta('paste') || change.getMeta(OWN_UNDO_GROUP);
  const isBoundary = isSeparate || !empty || change.doc.childCount !== state.doc.childCount;
  const startsGroup = isBoundary || SENTENCE_END.test($from.nodeBefore?.text?.at(-1) ?? '');
  const next = state.apply(startsGroup ? closeHistory(change) : change);
  return isSeparate ? next.apply(closeHistory(next.tr)) : next;
}
