import type { ReactNode } from 'react';
import styles from './fact_columns.module.css';
import { IN_INITIAL_VIEW } from './scroll_into_view';

interface FactColumnsProps {
  facts: Record<string, ReactNode>;
  /** Background colors, if each fact has its own. */
  tints?: readonly string[];
}

/** Short facts of a chart side by side, each below its name. */
export const FactColumns = ({ facts, tints }: FactColumnsProps) => (
  <dl className={styles.facts} data-tinted={tints && ''} {...IN_INITIAL_VIEW}>
    {Object.entries(facts).map(([name, value], i) => (
      <div key={name} style={{ '--tint': tints?.[i] }}>
        <dt>{name}</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
);
