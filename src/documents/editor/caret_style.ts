import type { EditorState } from 'prosemirror-state';
import { type InlineStyle, selectedBlock } from './commands';
import { schema } from './schema';

/** Styles of the selected text, or of the text typed next, for the toolbar. */
export interface CaretStyle extends Record<InlineStyle, boolean> {
  color?: string;
  alignment: string;
  /** Set while the caret is in a highlighted box. */
  background?: string;
}

export function caretStyle(state: EditorState): CaretStyle {
  const { attrs } = selectedBlock(state).node;
  const color = marksAtCaret(state).find(({ type }) => type.name === 'color')?.attrs.value;
  return {
    bold: hasStyle(state, 'bold'),
    italic: hasStyle(state, 'italic'),
    underline: hasStyle(state, 'underline'),
    strikethrough: hasStyle(state, 'strikethrough'),
    color,
    alignment: attrs.align ?? 'left',
    background: attrs.backgroundColor,
  };
}

function marksAtCaret({ storedMarks, selection: { $from, empty } }: EditorState) {
  return storedMarks ?? (empty ? $from.marks() : ($from.nodeAfter?.marks ?? $from.marks()));
}

/** Whether all selected text has the style, or the text typed next will have it. */
function hasStyle(state: EditorState, name: InlineStyle): boolean {
  const { from, to, empty } = state.selection;
  const mark = schema.marks[name];
  if (empty) return Boolean(mark.isInSet(marksAtCaret(state)));
  let hasText = false;
  let isEverywhere = true;
  state.doc.nodesBetween(from, to, (node) => {
    if (!node.isText) return;
    hasText = true;
    isEverywhere &&= Boolean(mark.isInSet(node.marks));
  });
  return hasText && isEverywhere;
}
