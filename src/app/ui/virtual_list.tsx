import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useCallback, useLayoutEffect, useRef } from 'react';
import { useListBounds } from './scroll_parent';

interface VirtualListProps<T> {
  items: readonly T[];
  keyOf: (item: T) => string;
  /** About how high an item is; each is measured once it is shown. */
  itemHeight: number;
  gap?: number;
  /** Lets items stand side by side where each gets at least this width. */
  columnWidth?: number;
  /** What the items were searched by: with every change the list begins at its top again. */
  query?: string;
  children: (item: T) => ReactNode;
}

/** A list of thousands that builds only what is in sight. It scrolls with the page or panel in which it stands. */
export function VirtualList<T>(props: VirtualListProps<T>) {
  const { items, keyOf, itemHeight, gap = 0, columnWidth, query, children } = props;
  const list = useRef<HTMLDivElement>(null);
  const place = useListBounds(list, children);
  const columns = columnWidth ? Math.max(1, Math.floor((place.width + gap) / (columnWidth + gap))) : 1;

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another search moves the list
  useLayoutEffect(() => {
    place.scroller?.scrollTo(0, 0);
  }, [query]);

  // The same function until the items change: with another one the virtualizer measures thousands of rows anew.
  const keyOfRow = useCallback((row: number) => `${columns} ${keyOf(items[row * columns])}`, [columns, items, keyOf]);
  const virtual = useVirtualizer({
    count: Math.ceil(items.length / columns),
    getScrollElement: () => place.scroller,
    estimateSize: () => itemHeight,
    getItemKey: keyOfRow,
    scrollMargin: place.top,
    overscan: 4,
    gap,
  });

  const rows = virtual.getVirtualItems();
  const [from, to] = [columns * (rows[0]?.index ?? 0), columns * ((rows.at(-1)?.index ?? -1) + 1)];

  // All in one list: an item that moves to another row, since one before it was deleted, keeps its element and the focus.
  return (
    <div ref={list} style={{ position: 'relative', height: virtual.getTotalSize() }}>
      <ul
        style={{
          position: 'absolute',
          insetInline: 0,
          top: (rows[0]?.start ?? 0) - place.top,
          display: 'grid',
          gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
          gap,
        }}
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
