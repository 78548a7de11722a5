import { Switch } from '@base-ui/react/switch';
import { Toggle } from '@base-ui/react/toggle';
import { ToggleGroup } from '@base-ui/react/toggle-group';
import type { ReactNode } from 'react';
import styles from './choice.module.css';

interface SwitchRowProps {
  label: ReactNode;
  hint?: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
}

/** A setting that is on or off; the whole row takes the tap. */
export function SwitchRow({ label, hint, checked, onChange, disabled }: SwitchRowProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch inside is the control
    <label className={styles.row}>
      <span className={styles.text}>
        {label}
        {hint && <small>{hint}</small>}
      </span>
      <Switch.Root className={styles.switch} checked={checked} onCheckedChange={onChange} disabled={disabled}>
        <Switch.Thumb className={styles.thumb} />
      </Switch.Root>
    </label>
  );
}

interface Option<T extends string> {
  value: T;
  label: ReactNode;
}

interface ChoiceProps<T extends string> {
  /** Names the group for screen readers. */
  label: string;
  options: readonly (T | Option<T>)[];
  value: T;
  /** Also hears of a tap on what is chosen already. */
  onChange: (value: T) => void;
}

/** A few choices side by side, one of them taken: "segments" fill the width, "chips" wrap. */
export function Choice<T extends string>({
  label,
  options,
  value,
  onChange,
  look = 'segments',
}: ChoiceProps<T> & { look?: 'segments' | 'chips' }) {
  return (
    <ToggleGroup
      className={styles[look]}
      aria-label={label}
      value={[value]}
      onValueChange={([next = value]) => onChange(next as T)}
    >
      {options.map((option) => {
        const { value: name, label: text } = typeof option === 'string' ? { value: option, label: option } : option;
        return (
          <Toggle key={name} className={styles.option} value={name}>
            {text}
          </Toggle>
        );
      })}
    </ToggleGroup>
  );
}
