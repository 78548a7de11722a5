import { closeHistory } from 'prosemirror-history';
import type { EditorState, Transaction } from 'prosemirror-state';

const SENTENCE_END = /[。！？…；.!?;]/;

/** Marks a change that is undone by itself, without what is typed right after it. */
export const OWN_UNDO_GROUP = 'undone alone';

/**
 * Takes a change so that 撤销 takes back a sentence or so at a time, however quickly one types: a new step begins behind
 * each sentence and paragraph, where selected text is replaced, and on both sides of what is pasted or inserted.
 */
export function applyWithUndoGroups(state: EditorState, change: Transaction): EditorState {
  if (!change.docChanged || change.getMeta('history$')) return state.apply(change);
  const { $from, empty } = state.selection;
  const isAlone = change.getMeta('paste') || change.getMeta(OWN_UNDO_GROUP);
  const isOther = isAlone || !empty || change.doc.childCount !== state.doc.childCount;
  const begins = isOther || SENTENCE_END.test($from.nodeBefore?.text?.at(-1) ?? '');
  const next = state.apply(begins ? closeHistory(change) : change);
  return isAlone ? next.apply(closeHistory(next.tr)) : next;
}
