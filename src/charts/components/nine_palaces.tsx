import type { ReactNode } from 'react';
import styles from './nine_palaces.module.css';

interface Palace {
  /** What a screen reader says of it. */
  name: string;
  content: ReactNode;
}

interface NinePalacesProps {
  /** Row by row with south at the top. */
  palaces: readonly Palace[];
  selected?: number;
  /** Without it the palaces only show. */
  onSelect?: (palace: number) => void;
}

/** The square of nine palaces. Sizes inside a palace follow the board's width: 1em is one of its steps of type. */
export function NinePalaces({ palaces, selected, onSelect }: NinePalacesProps) {
  return (
    <div className={styles.board}>
      <div className={styles.grid}>
        {palaces.map(({ name, content }, i) =>
          onSelect ? (
            <button
              key={i}
              type="button"
              className={styles.palace}
              aria-label={name}
              aria-pressed={i === selected}
              onClick={() => onSelect(i)}
            >
              {content}
            </button>
          ) : (
            <div key={i} className={styles.palace}>
              {content}
            </div>
          ),
        )}
      </div>
    </div>
  );
}
