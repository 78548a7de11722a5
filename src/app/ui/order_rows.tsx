import { type ReactNode, useRef } from 'react';
import { Icon } from './icon';
import styles from './order_rows.module.css';
import { useCarriedRow } from './use_carried_row';

interface OrderRowsProps {
  /** The names of the rows, each once. */
  names: readonly string[];
  /** A row goes so many places down, or up. */
  onMove: (name: string, by: number) => void;
  /** At the right end of a row. */
  actions?: (name: string) => ReactNode;
}

/** Rows that are put in order: carried by finger or mouse, or moved with the arrow keys. The others make room. */
export function OrderRows({ names, onMove, actions }: OrderRowsProps) {
  const list = useRef<HTMLUListElement>(null);
  const { start, shiftOf, carriedRow } = useCarriedRow(list, (row, by) => onMove(names[row], by));
  return (
    <ul ref={list} className={styles.rows} data-moving={carriedRow !== undefined || undefined}>
      {names.map((name, row) => (
        <li
          key={name}
          className={styles.row}
          data-held={row === carriedRow || undefined}
          style={{ translate: `0 ${shiftOf(row)}px` }}
          onPointerDown={(event) => start(event, row)}
        >
          <button
            type="button"
            className={styles.grip}
            data-grip
            aria-label={`移动 ${name}`}
            onKeyDown={({ key }) => {
              if (key === 'ArrowUp') onMove(name, -1);
              if (key === 'ArrowDown') onMove(name, 1);
            }}
          >
            <Icon name="grip" size={22} />
          </button>
          <span>{name}</span>
          {actions?.(name)}
        </li>
      ))}
    </ul>
  );
}
