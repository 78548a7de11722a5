import type { ReactNode } from 'react';
import { Section } from '../app/ui/card';
import styles from './home_block.module.css';

interface HomeBlockProps {
  title: string;
  hint?: string;
  /** At the right end of the title. */
  actions?: ReactNode;
  children: ReactNode;
}

/** A part of the home page under its heading. */
export function HomeBlock({ title, hint, actions, children }: HomeBlockProps) {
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
