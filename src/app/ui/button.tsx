import type { ButtonHTMLAttributes, MouseEvent, ReactNode } from 'react';
import styles from './button.module.css';
import { Icon, type IconName } from './icon';

interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  /** "primary" for the step the user came for, "quiet" beside it, "danger" for what cannot be undone. */
  kind?: 'primary' | 'quiet' | 'danger' | 'text';
  icon?: IconName;
  /** Shows that the step is running; no second tap is taken. */
  busy?: boolean;
  children?: ReactNode;
}

/** A disabled button would lose the focus, and with it the place of whoever goes by keyboard or ear. */
const wait = (event: MouseEvent) => event.preventDefault();

export function Button({ kind = 'quiet', icon, busy, children, className, onClick, ...rest }: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      className={[styles.button, className].filter(Boolean).join(' ')}
      data-kind={kind}
      onClick={busy ? wait : onClick}
      aria-disabled={busy || undefined}
      aria-busy={busy || undefined}
    >
      {busy ? <span className={styles.turning} /> : icon && <Icon name={icon} size={18} />}
      {/* Browsers that translate a page replace bare texts, and React can't put a sign before one of those. */}
      <span className={styles.text}>{children}</span>
    </button>
  );
}

interface IconButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  icon: IconName;
  /** Names the button for screen readers and as its tip. */
  label: string;
  size?: number;
}

export function IconButton({ icon, label, size = 24, className, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      title={label}
      aria-label={label}
      {...rest}
      className={[styles.icon, className].filter(Boolean).join(' ')}
    >
      <Icon name={icon} size={size} />
    </button>
  );
}
