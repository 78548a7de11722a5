import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react';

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
  const [place, setPlace] = useState<Place>({ scroller: null, top: 0, width: 0 });
  const columns = columnWidth ? Math.max(1, Math.floor((place.width + gap) / (columnWidth + gap))) : 1;

  const measure = useCallback(() => {
    const now = placeOf(list.current!);
    setPlace((before) => (isSamePlace(before, now) ? before : now));
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: new with each drawing of the page, which may have moved the list
  useLayoutEffect(measure, [measure, children]);

  useLayoutEffect(() => {
    const observer = new ResizeObserver(measure);
    observer.observe(list.current!);
    return () => observer.disconnect();
  }, [measure]);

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

/** Where a list begins in what it scrolls with, and how wide it is. */
interface Place {
  scroller: HTMLElement | null;
  top: number;
  width: number;
}

function placeOf(list: HTMLElement): Place {
  const scroller = scrollerOf(list);
  const top = list.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;
  return { scroller, top, width: list.clientWidth };
}

const isSamePlace = (a: Place, b: Place) =>
  a.scroller === b.scroller && Math.abs(a.top - b.top) <= 1 && a.width === b.width;

/** What an element scrolls with. */
export function scrollerOf(element: HTMLElement): HTMLElement {
  let parent = element.parentElement!;
  while (parent.parentElement && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement;
  return parent;
}
