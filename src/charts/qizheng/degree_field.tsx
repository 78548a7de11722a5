import { useState } from 'react';
import styles from './degree_field.module.css';
import { MAX_ANGLE } from './engine/settings';

interface DegreeFieldProps {
  label: string;
  value: number;
  /** Hears of every number that fits; without it the field is for reading. */
  onChange?: (degrees: number) => void;
  /** Whether it is a part of the full circle: it shows two decimals then, and keeps its number when left empty. */
  inCircle?: boolean;
}

/** Degrees to type; what is no number, or beyond a full circle, is not taken. */
export function DegreeField({ label, value, onChange, inCircle }: DegreeFieldProps) {
  const [typed, setTyped] = useState<string>();
  const type = (text: string) => {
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
      onChange={(event) => type(event.target.value)}
      onBlur={() => {
        if (!inCircle && typed === '') onChange?.(0);
        setTyped(undefined);
      }}
      // Else a wheel that scrolls the page would turn the number.
      onWheel={(event) => event.currentTarget.blur()}
    />
  );
}

const degreesText = (value: number) => (Number.isInteger(value) ? String(value) : value.toFixed(2));
