import type { ReactNode } from 'react';
import styles from './card.module.css';
import { Icon, type IconName } from './icon';

interface CardProps {
  title?: ReactNode;
  /** At the right end of the title. */
  actions?: ReactNode;
  /** No inner space: rows and pictures reach the edge. */
  flush?: boolean;
  className?: string;
  children?: ReactNode;
}

export function Card({ title, actions, flush, className, children }: CardProps) {
  return (
    <section className={[styles.card, className].filter(Boolean).join(' ')} data-flush={flush || undefined}>
      {(title || actions) && (
        <header className={styles.head}>
          <h2>{title}</h2>
          {actions}
        </header>
      )}
      {children}
    </section>
  );
}

interface RowProps {
  icon?: IconName;
  label: ReactNode;
  hint?: ReactNode;
  /** What the row says at its right end. */
  value?: ReactNode;
  onClick?: () => void;
  danger?: boolean;
}

/** A line of a list of entries; with a step to take it is a button and shows that it leads on. */
export function Row({ icon, label, hint, value, onClick, danger }: RowProps) {
  const content = (
    <>
      {icon && <Icon name={icon} size={22} />}
      <span className={styles.label}>
        {label}
        {hint && <small>{hint}</small>}
      </span>
      {value !== undefined && <span className={styles.value}>{value}</span>}
      {onClick && <Icon name="forward" size={16} style={{ color: 'var(--grey)', flex: 'none' }} />}
    </>
  );
  return onClick ? (
    <button type="button" className={styles.row} data-danger={danger || undefined} onClick={onClick}>
      {content}
    </button>
  ) : (
    <div className={styles.row}>{content}</div>
  );
}
