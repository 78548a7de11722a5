import { type ReactNode, useLayoutEffect, useRef } from 'react';
import styles from './auto_scroll_list.module.css';

interface AutoScrollListProps {
  label: string;
  rows: readonly ReactNode[];
  /** The row that is kept in the middle. */
  current: number;
  /** Whether that row is highlighted, too. */
  marked?: boolean;
  onSelect?: (row: number) => void;
}

/** Scrollable list that keeps its current row in the middle. Only visible beside a board. */
export function AutoScrollList({ label, rows, current, marked = true, onSelect }: AutoScrollListProps) {
  const list = useRef<HTMLUListElement>(null);
  useLayoutEffect(() => {
    const element = list.current!;
    const row = element.children[current] as HTMLElement;
    // Called immediately, and again when the content above the list changes its height.
    const resizeObserver = new ResizeObserver(() => {
      element.scrollTo({ top: row.offsetTop - (element.clientHeight - row.offsetHeight) / 2 });
    });
    resizeObserver.observe(element);
    return () => resizeObserver.disconnect();
  }, [current]);
  return (
    <ul ref={list} className={styles.list} aria-label={label}>
      {rows.map((row, i) => (
        <li key={i} aria-current={(marked && i === current) || undefined}>
          {onSelect ? (
            <button type="button" onClick={() => onSelect(i)}>
              {row}
            </button>
          ) : (
            row
          )}
        </li>
      ))}
    </ul>
  );
}
