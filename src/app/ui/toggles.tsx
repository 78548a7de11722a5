import type { ReactNode } from 'react';
import { moveFocusByArrowKey } from './tabs';
import styles from './toggles.module.css';

interface SwitchRowProps {
  label: ReactNode;
  hint?: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
}

/** A setting that is on or off. A tap anywhere in the row toggles it. */
export function SwitchRow({ label, hint, checked, onChange, disabled }: SwitchRowProps) {
  return (
    <label className={styles.row}>
      <span className={styles.text}>
        {label}
        {hint && <small>{hint}</small>}
      </span>
      <input
        type="checkbox"
        role="switch"
        className={styles.switch}
        checked={checked}
        aria-checked={checked}
        onChange={(event) => onChange(event.target.checked)}
        disabled={disabled}
      />
    </label>
  );
}

interface Option<T extends string> {
  value: T;
  label: ReactNode;
}

interface ToggleGroupProps<T extends string> {
  /** Accessible name of the group. */
  label: string;
  options: readonly (T | Option<T>)[];
  value: T;
  /** Also called for a tap on the selected option. */
  onChange: (value: T) => void;
  /** "segments" fill the width, "chips" wrap. */
  variant?: 'segments' | 'chips';
}

/** A few options side by side, one of which is selected. */
export function ToggleGroup<T extends string>({
  label,
  options,
  value,
  onChange,
  variant = 'segments',
}: ToggleGroupProps<T>) {
  const items = options.map((option) =>
    typeof option === 'string' ? { value: option, label: option } : option,
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: buttons, not form fields
    <div
      className={styles[variant]}
      role="group"
      aria-label={label}
      onKeyDown={moveFocusByArrowKey}
    >
      {items.map((option) => (
        <button
          key={option.value}
          type="button"
          className={styles.option}
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
