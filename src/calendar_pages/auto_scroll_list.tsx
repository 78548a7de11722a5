import { type ReactNode, useLayoutEffect, useRef } from 'react';
import styles from './auto_scroll_list.module.css';

interface AutoScrollListProps {
  label: string;
  rows: readonly ReactNode[];
  /** The row that is kept in the middle. */
  current: number;
  /** Whether the current row is also highlighted. */
  highlighted?: boolean;
}

/** Scrollable list that keeps its current row in the middle. Hidden if the page has only one column. */
export function AutoScrollList({ label, rows, current, highlighted = true }: AutoScrollListProps) {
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
        <li key={i} aria-current={(highlighted && i === current) || undefined}>
          {row}
        </li>
      ))}
    </ul>
  );
}
