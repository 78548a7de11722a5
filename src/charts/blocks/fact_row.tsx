import type { ReactNode } from 'react';
import styles from './fact_row.module.css';

/** A few short facts of a chart side by side, each under its name. */
export const FactRow = ({ facts }: { facts: Record<string, ReactNode> }) => (
  <dl className={styles.facts}>
    {Object.entries(facts).map(([name, value]) => (
      <div key={name}>
        <dt>{name}</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
);
