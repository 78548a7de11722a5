import type { ReactNode } from 'react';
import { Section } from '../app/ui/card';
import styles from './home_section.module.css';

interface HomeSectionProps {
  title: string;
  subtitle?: string;
  /** At the right end of the title. */
  actions?: ReactNode;
  children: ReactNode;
}

/** A part of the home page under its heading. */
export function HomeSection({ title, subtitle, actions, children }: HomeSectionProps) {
  const headEnd = (
    <>
      {subtitle && <small>{subtitle}</small>}
      {actions}
    </>
  );
  return (
    <Section title={title} actions={headEnd} className={styles.block}>
      {children}
    </Section>
  );
}
