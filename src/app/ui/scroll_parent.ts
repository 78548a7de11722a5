import { type RefObject, useCallback, useLayoutEffect, useState } from 'react';

/** Position of a long list in its scroll container, and its width. */
interface ListBounds {
  scroller: HTMLElement | null;
  top: number;
  width: number;
}

/**
 * Measures a list, and again whenever its width or `dependency` changes. Pass a value that is new
 * in each render of the page, since content above the list may have moved it.
 */
export function useListBounds(
  list: RefObject<HTMLElement | null>,
  dependency: unknown,
): ListBounds {
  const [bounds, setBounds] = useState<ListBounds>({ scroller: null, top: 0, width: 0 });
  const measure = useCallback(() => {
    const now = boundsOf(list.current!);
    setBounds((before) => (isSameBounds(before, now) ? before : now));
  }, [list]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: content rendered above may have moved the list
  useLayoutEffect(measure, [measure, dependency]);

  useLayoutEffect(() => {
    const observer = new ResizeObserver(measure);
    observer.observe(list.current!);
    return () => observer.disconnect();
  }, [list, measure]);
  return bounds;
}

function boundsOf(list: HTMLElement): ListBounds {
  const scroller = scrollParentOf(list);
  const top =
    list.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;
  return { scroller, top, width: list.clientWidth };
}

const isSameBounds = (a: ListBounds, b: ListBounds) =>
  a.scroller === b.scroller && Math.abs(a.top - b.top) <= 1 && a.width === b.width;

export function scrollParentOf(element: HTMLElement): HTMLElement {
  let parent = element.parentElement!;
  while (parent.parentElement && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) {
    parent = parent.parentElement;
  }
  return parent;
}

/**
 * Scrolls to the top. A busy browser fires the scroll event late, and a long list that measures new
 * rows meanwhile would scroll back to where it was, so the event is dispatched early.
 */
export function scrollToTop(scroller: Element) {
  scroller.scrollTo(0, 0);
  queueMicrotask(() => scroller.dispatchEvent(new Event('scroll')));
}
