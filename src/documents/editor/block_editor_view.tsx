import { observer } from 'mobx-react-lite';
import {
  type DragEvent,
  type KeyboardEvent,
  type MouseEvent,
  type Ref,
  useEffect,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import { hasKeyboard } from '../../app/platform/has_keyboard';
import { useKeyboardPadding } from '../../app/shell/keyboard_inset';
import { AutosizeTextArea } from '../../app/ui/autosize_text_area';
import { IconButton } from '../../app/ui/button';
import { isComposing } from '../../app/ui/is_composing';
import documentStyles from '../document.module.css';
import { AtomicBlockView, type RecordCard } from '../document_view';
import styles from './block_editor.module.css';
import type { BlockEditorState } from './block_editor_state';
import type { Insertions } from './insert_sheet';
import { EditorToolbar } from './toolbar';

interface BlockEditorViewProps {
  state: BlockEditorState;
  insertions?: Insertions;
  recordCard?: RecordCard;
  /** Focuses the title of an empty document on devices with a keyboard. */
  isNew?: boolean;
}

/** Document editor: title, text, and a toolbar that stays above the on-screen keyboard. */
export const BlockEditorView = observer(function BlockEditorView({
  state,
  insertions,
  recordCard,
  isNew = false,
}: BlockEditorViewProps) {
  const frame = useRef<HTMLDivElement>(null);
  const text = useRef<HTMLDivElement>(null);
  const title = useRef<HTMLTextAreaElement>(null);
  useEffect(() => state.mount(text.current!, title.current!), [state]);
  useKeyboardPadding(frame, state.scrollToCaret);

  const onClickBelow = (event: MouseEvent) => {
    const isBelow = event.clientY > text.current!.getBoundingClientRect().bottom;
    if (event.target !== event.currentTarget || !isBelow) return;
    event.preventDefault();
    state.focusEnd();
  };

  // Otherwise the browser would open a dropped file in place of the application.
  const onDropFiles = (event: DragEvent) => {
    if (event.defaultPrevented || !event.dataTransfer.types.includes('Files')) return;
    event.preventDefault();
    if (event.type === 'drop') state.insertImageFiles(event.dataTransfer);
  };

  return (
    <div ref={frame} className={styles.frame}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: enlarges the click target of the text field inside */}
      <div
        className={styles.page}
        onMouseDown={onClickBelow}
        onDragOver={onDropFiles}
        onDrop={onDropFiles}
      >
        <Title ref={title} state={state} autoFocus={isNew && hasKeyboard} />
        <div ref={text} className={`${documentStyles.document} ${styles.text}`} />
      </div>
      <AtomicBlocks state={state} recordCard={recordCard} />
      {state.toolbarVisible && <EditorToolbar state={state} insertions={insertions} />}
    </div>
  );
});

interface TitleProps {
  state: BlockEditorState;
  ref: Ref<HTMLTextAreaElement>;
  autoFocus: boolean;
}

const Title = observer(function Title({ state, ...field }: TitleProps) {
  return (
    <AutosizeTextArea
      {...field}
      className={styles.title}
      aria-label="标题"
      placeholder="无标题"
      value={state.title}
      onChange={(event) => state.setTitle(event.target.value.replaceAll('\n', ' '))}
      onKeyDown={(event) => {
        if (isComposing(event) || !(event.key === 'Enter' || leavesTitleDown(event))) return;
        event.preventDefault();
        state.focusStart();
      }}
    />
  );
});

/** Whether arrow down leaves the title: on a single line, or at the end of several. */
function leavesTitleDown({
  key,
  shiftKey,
  currentTarget: field,
}: KeyboardEvent<HTMLTextAreaElement>): boolean {
  if (key !== 'ArrowDown' || shiftKey) return false;
  const isSingle = field.clientHeight < 2 * Number.parseFloat(getComputedStyle(field).lineHeight);
  return isSingle || field.selectionStart === field.value.length;
}

/** Renders the blocks that aren't text into the elements reserved for them. */
const AtomicBlocks = observer(function AtomicBlocks({
  state,
  recordCard,
}: Omit<BlockEditorViewProps, 'insertions'>) {
  return [...state.atomicBlocks].map(([element, { key, block, selected }]) =>
    createPortal(
      <div
        className={styles.atomicBlock}
        data-kind={block.kind}
        data-selected={selected || undefined}
        // Keys go to the text again after an image preview.
        onClickCapture={selected ? state.focus : undefined}
      >
        <AtomicBlockView block={block} recordCard={recordCard} readOnly={false} />
        {selected && (
          <IconButton
            className={styles.remove}
            icon="close"
            size={16}
            label="删除此块"
            onClick={state.removeSelectedBlocks}
          />
        )}
      </div>,
      element,
      `${key}`,
    ),
  );
});
