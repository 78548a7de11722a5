import type { ReactNode } from 'react';
import { Section } from '../app/ui/card';
import styles from './home_page_section.module.css';

interface HomePageSectionProps {
  title: string;
  subtitle?: string;
  /** Shown at the right end of the heading. */
  actions?: ReactNode;
  children: ReactNode;
}

/** A section of the home page with its heading. */
export function HomePageSection({ title, subtitle, actions, children }: HomePageSectionProps) {
  const headerActions = (
    <>
      {subtitle && <small>{subtitle}</small>}
      {actions}
    </>
  );
  return (
    <Section title={title} actions={headerActions} className={styles.block}>
      {children}
    </Section>
  );
}
