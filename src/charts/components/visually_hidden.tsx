import type { ReactNode } from 'react';
import styles from './visually_hidden.module.css';

/** Describes a graphic for screen readers. The graphic itself must be hidden from them. */
export const VisuallyHidden = ({ children }: { children: ReactNode }) => (
  <span className={styles.spoken}>{children}</span>
);

/** Describes a graphic with several parts for screen readers. */
export const VisuallyHiddenList = ({ name, lines }: { name: string; lines: readonly string[] }) => (
  <ul className={styles.spoken} aria-label={name}>
    {lines.map((line) => (
      <li key={line}>{line}</li>
    ))}
  </ul>
);
