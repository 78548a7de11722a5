import type { ButtonHTMLAttributes, MouseEvent, MouseEventHandler, ReactNode } from 'react';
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

const preventClick = (event: MouseEvent) => event.preventDefault();

/**
 * What makes a button do nothing for now. A disabled one would lose the focus, and with it the place of whoever goes by
 * keyboard or ear.
 */
export const focusableWhenDisabled = (
  isDisabled: boolean | undefined,
  onClick?: MouseEventHandler<HTMLButtonElement>,
) => ({
  'aria-disabled': isDisabled || undefined,
  onClick: isDisabled ? preventClick : onClick,
});

export function Button({ kind = 'quiet', icon, busy, disabled, children, className, onClick, ...rest }: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      className={[styles.button, className].filter(Boolean).join(' ')}
      data-kind={kind}
      {...focusableWhenDisabled(busy || disabled, onClick)}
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

export function IconButton({ icon, label, size = 24, className, disabled, onClick, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      title={label}
      aria-label={label}
      {...rest}
      {...focusableWhenDisabled(disabled, onClick)}
      className={[styles.icon, className].filter(Boolean).join(' ')}
    >
      <Icon name={icon} size={size} />
    </button>
  );
}
