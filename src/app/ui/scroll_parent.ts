import { type RefObject, useCallback, useLayoutEffect, useState } from 'react';

/** Where a long list begins in what it scrolls with, and how wide it is. */
interface ListBounds {
  scroller: HTMLElement | null;
  top: number;
  width: number;
}

/** The place of a list, measured anew when its width or its page changes; `drawing` is new with each drawing of the page. */
export function useListBounds(list: RefObject<HTMLElement | null>, drawing: unknown): ListBounds {
  const [bounds, setBounds] = useState<ListBounds>({ scroller: null, top: 0, width: 0 });
  const measure = useCallback(() => {
    const now = boundsOf(list.current!);
    setBounds((before) => (isSameBounds(before, now) ? before : now));
  }, [list]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is drawn above may have moved the list
  useLayoutEffect(measure, [measure, drawing]);

  useLayoutEffect(() => {
    const observer = new ResizeObserver(measure);
    observer.observe(list.current!);
    return () => observer.disconnect();
  }, [list, measure]);
  return bounds;
}

function boundsOf(list: HTMLElement): ListBounds {
  const scroller = scrollParentOf(list);
  const top = list.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;
  return { scroller, top, width: list.clientWidth };
}

const isSameBounds = (a: ListBounds, b: ListBounds) =>
  a.scroller === b.scroller && Math.abs(a.top - b.top) <= 1 && a.width === b.width;

/** What an element scrolls with. */
export function scrollParentOf(element: HTMLElement): HTMLElement {
  let parent = element.parentElement!;
  while (parent.parentElement && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement;
  return parent;
}

/**
 * Shows from its top what scrolls. A busy browser tells of that late, and a long list that measures new rows meanwhile
 * would scroll back to where it was: so it is told before.
 */
export function scrollToTop(scroller: Element) {
  scroller.scrollTo(0, 0);
  queueMicrotask(() => scroller.dispatchEvent(new Event('scroll')));
}
