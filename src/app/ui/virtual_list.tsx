import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useCallback, useLayoutEffect, useRef } from 'react';
import { useListBounds } from './scroll_parent';
import styles from './virtual_list.module.css';

interface VirtualListProps<T> {
  items: readonly T[];
  keyOf: (item: T) => string;
  /** Estimated height of an item. Each is measured once it is shown. */
  itemHeight: number;
  gap?: number;
  /** Minimum width of a column. Items are side by side where several fit. */
  columnWidth?: number;
  /** What the items were searched by. A change scrolls the list back to the top. */
  query?: string;
  children: (item: T) => ReactNode;
}

/**
 * A list of thousands of items that only renders the visible ones. It scrolls with the page or
 * panel that contains it.
 */
export function VirtualList<T>(props: VirtualListProps<T>) {
  const { items, keyOf, itemHeight, gap = 0, columnWidth, query, children } = props;
  const list = useRef<HTMLDivElement>(null);
  const bounds = useListBounds(list, children);
  const columns = columnWidth
    ? Math.max(1, Math.floor((bounds.width + gap) / (columnWidth + gap)))
    : 1;

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new search scrolls the list
  useLayoutEffect(() => {
    bounds.scroller?.scrollTo(0, 0);
  }, [query]);

  // Stays the same function until the items change: with a new one, the virtualizer measures
  // thousands of rows again.
  const keyOfRow = useCallback(
    (row: number) => `${columns} ${keyOf(items[row * columns])}`,
    [columns, items, keyOf],
  );
  const virtual = useVirtualizer({
    count: Math.ceil(items.length / columns),
    getScrollElement: () => bounds.scroller,
    estimateSize: () => itemHeight,
    getItemKey: keyOfRow,
    scrollMargin: bounds.top,
    overscan: 4,
    gap,
  });

  const rows = virtual.getVirtualItems();
  const from = columns * (rows[0]?.index ?? 0);
  const to = columns * ((rows.at(-1)?.index ?? -1) + 1);

  return (
    <div ref={list} className={styles.list} style={{ '--height': `${virtual.getTotalSize()}px` }}>
      <ul
        className={styles.items}
        style={{ '--top': `${(rows[0]?.start ?? 0) - bounds.top}px`, '--columns': columns, gap }}
      >
        {items.slice(from, to).map((item, i) => (
          <li
            key={`${columns} ${keyOf(item)}`}
            ref={i % columns ? undefined : virtual.measureElement} // as high as its row
            data-index={(from + i - (i % columns)) / columns}
            aria-posinset={from + i + 1}
            aria-setsize={items.length}
            style={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)' }}
          >
            {children(item)}
          </li>
        ))}
      </ul>
    </div>
  );
}
