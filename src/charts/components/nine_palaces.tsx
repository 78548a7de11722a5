import type { ReactNode } from 'react';
import styles from './nine_palaces.module.css';

interface Palace {
  /** Label for screen readers. */
  name: string;
  content: ReactNode;
}

interface NinePalacesProps {
  /** Row by row, with south at the top. */
  palaces: readonly Palace[];
  selected?: number;
  /** Omitted if the palaces can't be selected. */
  onSelect?: (palace: number) => void;
}

/** The font size follows the width of the board, so sizes within a palace can be given in em. */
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
