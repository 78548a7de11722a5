import { observer } from 'mobx-react-lite';
import { useEffect, useMemo, useRef, useState } from 'react';
import { localMedia } from '../../app/stores/local_media';
import { preferences } from '../../app/stores/preferences';
import { Button } from '../../app/ui/button';
import { PostDocumentView, type RecordCard } from '../document_view';
import { loadNoteDocument } from '../load_note';
import type { PostDocument } from '../post_document';
import { BlockEditorState } from './block_editor_state';
import { BlockEditorView } from './block_editor_view';
import type { Insertions } from './insert_sheet';
import styles from './notes_editor.module.css';

interface NotesEditorPageProps {
  /** The stored note, parsed once per version. */
  content?: string;
  /** A new version replaces the shown text with `content`, as after a change in another tab. */
  version?: number;
  /** Called after every edit. */
  onDocumentChanged: (document: PostDocument) => void;
  insertions?: Insertions;
  recordCard?: RecordCard;
}

/**
 * Note editor. Stored text that isn't a document is read-only until the user chooses to edit it.
 */
export function NotesEditorPage({ content, version, ...editor }: NotesEditorPageProps) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version may bring back the same content
  const { document, isDocument } = useMemo(() => loadNoteDocument(content), [content, version]);
  const [isEditing, setEditing] = useState(false);
  useEffect(deleteUnusedMedia, []);
  if (isEditing || isDocument) return <NoteEditor document={document} {...editor} />;
  return (
    <div className={styles.foreign}>
      <p>这份笔记不是可编辑的文档，已按原文显示。继续编辑并保存后，原内容将被替换。</p>
      <Button icon="edit" onClick={() => setEditing(true)}>
        继续编辑
      </Button>
      <PostDocumentView document={document} />
    </div>
  );
}

type NoteEditorProps = Omit<NotesEditorPageProps, 'content' | 'version'> & {
  document: PostDocument;
};

const NoteEditor = observer(function NoteEditor({
  document,
  onDocumentChanged,
  ...view
}: NoteEditorProps) {
  const [state] = useState(() => new BlockEditorState(document, onDocumentChanged));
  const shown = useRef(document);
  useEffect(() => {
    if (shown.current !== document) state.applyRemoteDocument(document);
    shown.current = document;
  }, [state, document]);
  return <BlockEditorView state={state} {...view} />;
});

let cleaned = false;

/** Removes images and recordings that no stored text refers to, once per visit. */
function deleteUnusedMedia() {
  if (cleaned) return;
  cleaned = true;
  setTimeout(() => {
    if (preferences.isPersistent) void localMedia.deleteUnused(() => preferences.readAllStrings());
  }, 2000);
}
