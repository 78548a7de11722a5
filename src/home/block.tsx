import type { ReactNode } from 'react';
import { Section } from '../app/ui/card';
import styles from './block.module.css';

interface BlockProps {
  title: string;
  hint?: string;
  /** At the right end of the title. */
  actions?: ReactNode;
  children: ReactNode;
}

/** A part of the home page under its heading. */
export function Block({ title, hint, actions, children }: BlockProps) {
  const headEnd = (
    <>
      {hint && <small>{hint}</small>}
      {actions}
    </>
  );
  return (
    <Section title={title} actions={headEnd} className={styles.block}>
      {children}
    </Section>
  );
}
