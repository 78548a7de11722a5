import { type ReactNode, useLayoutEffect, useRef } from 'react';
import styles from './auto_scroll_list.module.css';

interface AutoScrollListProps {
  label: string;
  rows: readonly ReactNode[];
  /** The row in the middle. */
  current: number;
  /** Whether that row is tinted, too. */
  marked?: boolean;
  onSelect?: (row: number) => void;
}

/** A list with a scroller of its own that keeps its current row in the middle. It shows beside a board only. */
export function AutoScrollList({ label, rows, current, marked = true, onSelect }: AutoScrollListProps) {
  const list = useRef<HTMLUListElement>(null);
  useLayoutEffect(() => {
    const element = list.current!;
    const row = element.children[current] as HTMLElement;
    // Told at once, and again when what stands above the list takes more or less room.
    const follower = new ResizeObserver(() => {
      element.scrollTo({ top: row.offsetTop - (element.clientHeight - row.offsetHeight) / 2 });
    });
    follower.observe(element);
    return () => follower.disconnect();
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
