import { useState } from 'react';
import styles from './degree_field.module.css';
import { MAX_ANGLE } from './engine/settings';

interface DegreeFieldProps {
  label: string;
  value: number;
  /** Called with every valid number. If omitted, the field is read-only. */
  onChange?: (degrees: number) => void;
  /**
   * Whether the value is part of a full circle: it is shown with two decimals, and an empty field
   * restores it.
   */
  inCircle?: boolean;
}

/** An input for degrees. Ignores what isn't a number or exceeds a full circle. */
export function DegreeField({ label, value, onChange, inCircle }: DegreeFieldProps) {
  const [typed, setTyped] = useState<string>();
  const handleInput = (text: string) => {
    setTyped(text);
    const degrees = Number(text);
    if (text.trim() && Math.abs(degrees) <= MAX_ANGLE) onChange?.(degrees);
  };
  return (
    <input
      className={styles.field}
      type="number"
      step="any"
      aria-label={label}
      readOnly={!onChange}
      value={typed ?? (inCircle ? degreesText(value) : String(value))}
      onChange={(event) => handleInput(event.target.value)}
      onBlur={() => {
        if (!inCircle && typed === '') onChange?.(0);
        setTyped(undefined);
      }}
      // Otherwise scrolling the page would change the number.
      onWheel={(event) => event.currentTarget.blur()}
    />
  );
}

const degreesText = (value: number) => (Number.isInteger(value) ? String(value) : value.toFixed(2));
