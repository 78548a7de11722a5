import { type ObservableMap, runInAction } from 'mobx';
import type { Node } from 'prosemirror-model';
import type { NodeView } from 'prosemirror-view';
import type { AtomicBlock } from '../blocks';

export interface RenderedAtomicBlock {
  key: number;
  block: AtomicBlock;
  selected: boolean;
}

let count = 0;

/**
 * Reserves an element in the text for a block that isn't text. `BlockEditorView` renders the block
 * into it.
 */
export class AtomicNodeView implements NodeView {
  readonly dom = document.createElement('div');
  private readonly key = ++count;

  constructor(
    private node: Node,
    private readonly atomicBlocks: ObservableMap<HTMLElement, RenderedAtomicBlock>,
  ) {
    this.show(false);
  }

  update(node: Node) {
    if (node.type !== this.node.type) return false;
    this.node = node;
    this.show(this.atomicBlocks.get(this.dom)?.selected ?? false);
    return true;
  }

  selectNode() {
    this.show(true);
  }

  deselectNode() {
    this.show(false);
  }

  /**
   * Lets buttons, links and inputs handle their own events. Drops must still reach the editor, so
   * must clipboard events, which WebKit dispatches on the selected block, and clicks on a chart,
   * which also select it.
   */
  stopEvent(event: Event) {
    const isChart = this.node.attrs.block.kind === 'divinationRecord';
    if (event instanceof ClipboardEvent || event instanceof DragEvent) return false;
    if (isChart && event instanceof MouseEvent) return false;
    return event.target instanceof Element && event.target.closest('button, a, input') !== null;
  }

  ignoreMutation() {
    return true;
  }

  destroy() {
    runInAction(() => this.atomicBlocks.delete(this.dom));
  }

  private show(selected: boolean) {
    runInAction(() =>
      this.atomicBlocks.set(this.dom, { key: this.key, block: this.node.attrs.block, selected }),
    );
  }
}
