import { type ReactNode, useLayoutEffect, useRef } from 'react';
import styles from './auto_scroll_list.module.css';

interface AutoScrollListProps {
  label: string;
  rows: readonly ReactNode[];
  /** The row that is kept in the middle. */
  current: number;
  /** How often the user selected a moment. Each time, the list scrolls back to the current row. */
  selectionCount: number;
  /** Whether the current row is also highlighted. */
  highlighted?: boolean;
}

/**
 * Scrollable list that keeps its current row in the middle. Hidden if the page has only one column.
 */
export function AutoScrollList({
  label,
  rows,
  current,
  selectionCount,
  highlighted = true,
}: AutoScrollListProps) {
  const list = useRef<HTMLUListElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the user may have scrolled before selecting another moment
  useLayoutEffect(() => {
    const element = list.current!;
    const row = element.children[current] as HTMLElement;
    // Called immediately, and again when the content above the list changes its height.
    const resizeObserver = new ResizeObserver(() => {
      element.scrollTo({ top: row.offsetTop - (element.clientHeight - row.offsetHeight) / 2 });
    });
    resizeObserver.observe(element);
    return () => resizeObserver.disconnect();
  }, [current, selectionCount]);
  return (
    <ul ref={list} className={styles.list} aria-label={label}>
      {rows.map((row, i) => (
        <li key={i} aria-current={(highlighted && i === current) || undefined}>
          {row}
        </li>
      ))}
    </ul>
  );
}
