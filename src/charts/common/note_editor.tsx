import { lazy, Suspense } from 'react';
import { Loading } from '../../app/ui/status';
import styles from './note_editor.module.css';

// Both show saved charts, which lead back here: so they come late, and the editor only where something is written.
const ChartNoteEditor = lazy(async () => ({ default: (await import('../note_editing')).ChartNoteEditor }));
const ChartNoteView = lazy(async () => ({ default: (await import('../note_view')).ChartNoteView }));

interface NoteEditorProps {
  title: string;
  /** The document as JSON text; read when the editor appears. */
  note?: string;
  readOnly?: boolean;
  /** Runs on every edit with the whole document. */
  onChange: (note: string) => void;
}

/** Where the note is written. Everything around it knows only documents. */
export function NoteEditor({ title, note, readOnly, onChange }: NoteEditorProps) {
  return (
    <section className={styles.editor} aria-label={title}>
      <Suspense fallback={<Loading />}>
        {readOnly ? <ChartNoteView note={note} /> : <ChartNoteEditor note={note} onChange={onChange} />}
      </Suspense>
    </section>
  );
}
