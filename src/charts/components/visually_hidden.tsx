import type { ReactNode } from 'react';
import styles from './visually_hidden.module.css';

/** What a drawing says, for those who hear the page. The drawing itself is hidden from them. */
export const VisuallyHidden = ({ children }: { children: ReactNode }) => (
  <span className={styles.spoken}>{children}</span>
);

/** What a drawing with several parts says, for those who hear the page. */
export const VisuallyHiddenList = ({ name, lines }: { name: string; lines: readonly string[] }) => (
  <ul className={styles.spoken} aria-label={name}>
    {lines.map((line) => (
      <li key={line}>{line}</li>
    ))}
  </ul>
);
