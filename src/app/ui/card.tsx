import type { ReactElement, ReactNode } from 'react';
import styles from './card.module.css';
import { Icon, type IconName } from './icon';

interface CardProps {
  title?: ReactNode;
  /** At the right end of the title. */
  actions?: ReactNode;
  /** Removes the padding, so that rows and images reach the edge. */
  flush?: boolean;
  className?: string;
  children?: ReactNode;
}

export function Card({ title, actions, flush, className, children }: CardProps) {
  return (
    <section
      className={[styles.card, className].filter(Boolean).join(' ')}
      data-flush={flush || undefined}
    >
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

interface SectionProps {
  title: ReactNode;
  /** At the right end of the title. */
  actions?: ReactNode;
  className?: string;
  children?: ReactNode;
}

/** A group of cards or a list under a heading. */
export function Section({ title, actions, className, children }: SectionProps) {
  return (
    <section className={[styles.section, className].filter(Boolean).join(' ')}>
      <header className={styles.head}>
        <h2>{title}</h2>
        {actions}
      </header>
      {children}
    </section>
  );
}

interface RowProps {
  /** Name of an icon, or a custom image. */
  icon?: IconName | ReactElement;
  label: ReactNode;
  hint?: ReactNode;
  /** At the right end of the row. */
  value?: ReactNode;
  onClick?: () => void;
  /**
   * In a list of options, whether this one is selected. Null in a list of actions, which have no
   * arrow either.
   */
  selected?: boolean | null;
  danger?: boolean;
}

/** A row of a list. With `onClick`, it is a button and shows an arrow. */
export function Row({ icon, label, hint, value, onClick, selected, danger }: RowProps) {
  const content = (
    <>
      {typeof icon === 'string' ? <Icon name={icon} size={22} /> : icon}
      <span className={styles.label}>
        {label}
        {hint && <small>{hint}</small>}
      </span>
      {value !== undefined && <span className={styles.value}>{value}</span>}
      {selected && <Icon name="check" size={20} style={{ color: 'var(--link)' }} />}
      {onClick && selected === undefined && (
        <Icon name="forward" size={16} style={{ color: 'var(--gray)' }} />
      )}
    </>
  );
  return onClick ? (
    <button
      type="button"
      className={styles.row}
      data-danger={danger || undefined}
      aria-pressed={selected ?? undefined}
      onClick={onClick}
    >
      {content}
    </button>
  ) : (
    <div className={styles.row}>{content}</div>
  );
}
