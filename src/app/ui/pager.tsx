import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react';
import styles from './pager.module.css';
import { scrollBehavior } from './reduced_motion';

/** Time without scroll events. */
const SCROLL_END_DELAY_MS = 200;

interface PagerProps {
  shown: number;
  /** Called when the user has swiped to another page. */
  onPageChange: (page: number) => void;
  /** Whether the user can swipe between pages. */
  swipeable: boolean;
  children: ReactNode[];
}

/** Pages side by side, each rendered when it is first visible and then preserved. */
export function Pager({ shown, onPageChange, swipeable, children }: PagerProps) {
  const strip = useRef<HTMLDivElement>(null);
  const isUserScroll = useRef(false);
  const [visited, setVisited] = useState([shown]);
  const visit = (page: number) => {
    if (!visited.includes(page)) setVisited([...visited, page]);
  };
  if (!visited.includes(shown)) visit(shown);

  const page = useRef(shown);
  const scrollToPage = useCallback((behavior: ScrollBehavior) => {
    const element = strip.current!;
    isUserScroll.current = false;
    element.scrollTo({ left: page.current * element.clientWidth, behavior });
  }, []);

  // Resizing the window keeps the page; changing the page scrolls to it smoothly.
  useLayoutEffect(() => {
    scrollToPage('instant');
    const observer = new ResizeObserver(() => scrollToPage('instant'));
    observer.observe(strip.current!);
    return () => observer.disconnect();
  }, [scrollToPage]);
  useLayoutEffect(() => {
    if (page.current === shown) return;
    const { children } = strip.current!;
    // A user who pressed a button that leads to the new page continues there.
    if (children[page.current].contains(document.activeElement)) {
      children[shown].querySelector<HTMLElement>('button')?.focus({ preventScroll: true });
    }
    page.current = shown;
    scrollToPage(scrollBehavior());
  }, [shown, scrollToPage]);

  const scrollEndTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useLayoutEffect(() => () => clearTimeout(scrollEndTimer.current), []);

  const onScroll = () => {
    clearTimeout(scrollEndTimer.current);
    if (isUserScroll.current) return onUserScroll();
    // Browsers also scroll by themselves, as to a search result or the focus, and could end on a
    // page that isn't rendered.
    scrollEndTimer.current = setTimeout(() => {
      if (!isUserScroll.current) scrollToPage('instant');
    }, SCROLL_END_DELAY_MS);
  };
  const onUserScroll = () => {
    const { scrollLeft, clientWidth } = strip.current!;
    const position = scrollLeft / clientWidth;
    const nearest = Math.round(position);
    if (Math.abs(position - nearest) > 0.01) {
      return visit(position > shown ? Math.ceil(position) : Math.floor(position));
    }
    if (nearest === shown) return;
    (document.activeElement as HTMLElement | null)?.blur();
    page.current = nearest;
    onPageChange(nearest);
  };
  const startUserScroll = () => {
    isUserScroll.current = true;
  };

  return (
    <div
      ref={strip}
      className={styles.strip}
      data-swipeable={swipeable || undefined}
      onTouchStart={startUserScroll}
      onWheel={startUserScroll}
      onScroll={onScroll}
    >
      {children.map((child, i) => (
        <div key={i} className={styles.page} data-page inert={i !== shown}>
          {visited.includes(i) && child}
        </div>
      ))}
    </div>
  );
}
