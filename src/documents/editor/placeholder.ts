import { Plugin } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';

/** Shows a placeholder while the first block is empty. */
export const placeholder = new Plugin({
  props: {
    decorations({ doc }) {
      const first = doc.firstChild!;
      if (!first.isTextblock || first.content.size) return null;
      return DecorationSet.create(doc, [
        Decoration.node(0, first.nodeSize, { 'data-placeholder': '开始记录...' }),
      ]);
    },
  },
});
