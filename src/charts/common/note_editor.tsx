import { useState } from 'react';
import { noteOfText, textOfNote } from './note_document';
import styles from './note_editor.module.css';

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
  const [text, setText] = useState(() => textOfNote(note));
  return (
    <textarea
      className={styles.editor}
      aria-label={title}
      placeholder={readOnly ? '没有笔记' : '写下您的分析与心得…'}
      readOnly={readOnly}
      value={text}
      onChange={(event) => {
        setText(event.target.value);
        onChange(noteOfText(event.target.value));
      }}
    />
  );
}
