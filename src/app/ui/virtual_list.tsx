import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';

interface VirtualListProps<T> {
  items: readonly T[];
  keyOf: (item: T) => string;
  /** About how high an item is; each is measured once it is shown. */
  itemHeight: number;
  gap?: number;
  /** What the items were searched by: with every change the list begins at its top again. */
  query?: string;
  children: (item: T) => ReactNode;
}

/** A list of thousands that builds only what is in sight. It scrolls with the page or panel in which it stands. */
export function VirtualList<T>({ items, keyOf, itemHeight, gap = 0, query, children }: VirtualListProps<T>) {
  const list = useRef<HTMLUListElement>(null);
  const [place, setPlace] = useState<{ scroller: HTMLElement | null; top: number }>({ scroller: null, top: 0 });

  // What stands above the list may have changed its height with any drawing.
  useLayoutEffect(() => {
    const scroller = scrollerOf(list.current!);
    const top = list.current!.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;
    if (scroller !== place.scroller || Math.abs(top - place.top) > 1) setPlace({ scroller, top });
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another search moves the list
  useLayoutEffect(() => {
    place.scroller?.scrollTo(0, 0);
  }, [query]);

  const virtual = useVirtualizer({
    count: items.length,
    getScrollElement: () => place.scroller,
    estimateSize: () => itemHeight,
    getItemKey: (i) => keyOf(items[i]),
    scrollMargin: place.top,
    overscan: 4,
    gap,
  });

  return (
    <ul ref={list} style={{ position: 'relative', height: virtual.getTotalSize() }}>
      {virtual.getVirtualItems().map(({ key, index, start }) => (
        <li
          key={key}
          ref={virtual.measureElement}
          data-index={index}
          aria-posinset={index + 1}
          aria-setsize={items.length}
          style={{ position: 'absolute', insetInline: 0, top: start - place.top }}
        >
          {children(items[index])}
        </li>
      ))}
    </ul>
  );
}

function scrollerOf(element: HTMLElement): HTMLElement {
  let parent = element.parentElement!;
  while (parent.parentElement && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement;
  return parent;
}
