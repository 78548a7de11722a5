import { type ReactNode, useRef } from 'react';
import { Icon } from './icon';
import styles from './sortable_list.module.css';
import { useSortableRows } from './use_sortable_rows';

interface SortableListProps {
  /** Unique names of the rows. */
  names: readonly string[];
  /** Returns the label of a row, if that isn't its name. */
  labelOf?: (name: string) => string;
  /** Called with the names in their new order. */
  onReorder: (names: string[]) => void;
  /** At the right end of a row. */
  actions?: (name: string) => ReactNode;
}

/** Rows that the user can reorder by touch, mouse or arrow keys. The other rows make room. */
export function SortableList({
  names,
  labelOf = (name) => name,
  onReorder,
  actions,
}: SortableListProps) {
  const list = useRef<HTMLUListElement>(null);
  const move = (row: number, by: number) => {
    const target = Math.min(Math.max(row + by, 0), names.length - 1);
    onReorder(names.toSpliced(row, 1).toSpliced(target, 0, names[row]));
  };
  const { start, shiftOf, draggedRow } = useSortableRows(list, move);
  return (
    <ul ref={list} className={styles.rows} data-moving={draggedRow !== undefined || undefined}>
      {names.map((name, row) => (
        <li
          key={name}
          className={styles.row}
          data-held={row === draggedRow || undefined}
          style={{ translate: `0 ${shiftOf(row)}px` }}
          onPointerDown={(event) => start(event, row)}
        >
          <button
            type="button"
            className={styles.grip}
            data-grip
            aria-label={`移动 ${labelOf(name)}`}
            onKeyDown={({ key }) => {
              if (key === 'ArrowUp') move(row, -1);
              if (key === 'ArrowDown') move(row, 1);
            }}
          >
            <Icon name="grip" size={22} />
          </button>
          <span>{labelOf(name)}</span>
          {actions?.(name)}
        </li>
      ))}
    </ul>
  );
}
