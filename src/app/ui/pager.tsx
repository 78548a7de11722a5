import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react';
import styles from './pager.module.css';
import { scrollBehavior } from './reduced_motion';

/** In milliseconds without another step. */
const SCROLL_END_DELAY_MS = 200;

interface PagerProps {
  shown: number;
  /** The finger has turned to another page. */
  onPageChange: (page: number) => void;
  /** Whether the finger turns the pages. */
  swipeable: boolean;
  children: ReactNode[];
}

/** Pages side by side, each built when it is first seen and then kept. */
export function Pager({ shown, onPageChange, swipeable, children }: PagerProps) {
  const strip = useRef<HTMLDivElement>(null);
  const isUserScroll = useRef(false);
  const [visited, setVisited] = useState([shown]);
  const visit = (page: number) => !visited.includes(page) && setVisited([...visited, page]);
  if (!visited.includes(shown)) visit(shown);

  const page = useRef(shown);
  const moveTo = useCallback((behavior: ScrollBehavior) => {
    const element = strip.current!;
    isUserScroll.current = false;
    element.scrollTo({ left: page.current * element.clientWidth, behavior });
  }, []);

  // A change of the window keeps the page; a change of the page glides to it.
  useLayoutEffect(() => {
    moveTo('instant');
    const observer = new ResizeObserver(() => moveTo('instant'));
    observer.observe(strip.current!);
    return () => observer.disconnect();
  }, [moveTo]);
  useLayoutEffect(() => {
    if (page.current === shown) return;
    const { children } = strip.current!;
    // Whoever has pressed what leads to another page goes on there.
    if (children[page.current].contains(document.activeElement)) {
      children[shown].querySelector<HTMLElement>('button')?.focus({ preventScroll: true });
    }
    page.current = shown;
    moveTo(scrollBehavior());
  }, [shown, moveTo]);

  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  useLayoutEffect(() => () => clearTimeout(rest.current), []);

  const follow = () => {
    clearTimeout(rest.current);
    // What browsers move themselves, as to show what was found or focused, would end on a page that isn't built.
    if (!isUserScroll.current)
      rest.current = setTimeout(() => isUserScroll.current || moveTo('instant'), SCROLL_END_DELAY_MS);
    else followUserScroll();
  };
  const followUserScroll = () => {
    const { scrollLeft, clientWidth } = strip.current!;
    const position = scrollLeft / clientWidth;
    const nearest = Math.round(position);
    if (Math.abs(position - nearest) > 0.01)
      return visit(position > shown ? Math.ceil(position) : Math.floor(position));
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
      data-turnable={swipeable || undefined}
      onTouchStart={startUserScroll}
      onWheel={startUserScroll}
      onScroll={follow}
    >
      {children.map((child, i) => (
        <div key={i} className={styles.page} data-page inert={i !== shown}>
          {visited.includes(i) && child}
        </div>
      ))}
    </div>
  );
}
