import type { ButtonHTMLAttributes, MouseEvent, MouseEventHandler, ReactNode } from 'react';
import styles from './button.module.css';
import { Icon, type IconName } from './icon';

interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  /**
   * "primary" for the main action, "quiet" for those beside it, "danger" for what can't be undone.
   */
  variant?: 'primary' | 'quiet' | 'danger' | 'text';
  icon?: IconName;
  /** Shows that the action is pending, and ignores further taps. */
  busy?: boolean;
  children?: ReactNode;
}

const preventClick = (event: MouseEvent) => event.preventDefault();

/**
 * Disables a button without the `disabled` attribute, which would drop the focus and cost keyboard
 * and screen reader users their place.
 */
export const focusableWhenDisabled = (
  isDisabled: boolean | undefined,
  onClick?: MouseEventHandler<HTMLButtonElement>,
) => ({
  'aria-disabled': isDisabled || undefined,
  onClick: isDisabled ? preventClick : onClick,
});

export function Button({
  variant = 'quiet',
  icon,
  busy,
  disabled,
  children,
  className,
  onClick,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      className={[styles.button, className].filter(Boolean).join(' ')}
      data-variant={variant}
      {...focusableWhenDisabled(busy || disabled, onClick)}
      aria-busy={busy || undefined}
    >
      {busy ? <span className={styles.spinner} /> : icon && <Icon name={icon} size={18} />}
      {/* Browsers that translate a page replace bare text nodes, and React can't insert an icon before one of those. */}
      <span className={styles.text}>{children}</span>
    </button>
  );
}

interface IconButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  icon: IconName;
  /** Accessible name and tooltip. */
  label: string;
  size?: number;
}

export function IconButton({
  icon,
  label,
  size = 24,
  className,
  disabled,
  onClick,
  ...rest
}: IconButtonProps) {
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
