import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useCallback, useLayoutEffect, useRef } from 'react';
import { useListPlace } from './list_place';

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
  const place = useListPlace(list, children);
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

  return (
    <div ref={list} style={{ position: 'relative', height: virtual.getTotalSize() }}>
      {virtual.getVirtualItems().map(({ key, index: row, start }) => (
        <ul
          key={key}
          ref={virtual.measureElement}
          data-index={row}
          style={{
            position: 'absolute',
            insetInline: 0,
            top: start - place.top,
            display: 'grid',
            gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
            gap,
          }}
        >
          {items.slice(row * columns, (row + 1) * columns).map((item, column) => (
            <li
              key={keyOf(item)}
              aria-posinset={row * columns + column + 1}
              aria-setsize={items.length}
              style={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)' }}
            >
              {children(item)}
            </li>
          ))}
        </ul>
      ))}
    </div>
  );
}
