import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { scrollBehavior } from './calm';
import styles from './pager.module.css';

/** In milliseconds without another step. */
const AT_REST = 200;

interface PagerProps {
  shown: number;
  /** The finger has turned to another page. */
  onTurn: (page: number) => void;
  /** Whether the finger turns the pages. */
  turnable: boolean;
  children: ReactNode[];
}

/** Pages side by side, each built when it is first seen and then kept. */
export function Pager({ shown, onTurn, turnable, children }: PagerProps) {
  const strip = useRef<HTMLDivElement>(null);
  const byHand = useRef(false);
  const [seen, setSeen] = useState([shown]);
  const see = (page: number) => !seen.includes(page) && setSeen([...seen, page]);
  if (!seen.includes(shown)) see(shown);

  const page = useRef(shown);
  const moveTo = useCallback((behavior: ScrollBehavior) => {
    const element = strip.current!;
    byHand.current = false;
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
    if (!byHand.current) rest.current = setTimeout(() => byHand.current || moveTo('instant'), AT_REST);
    else followHand();
  };
  const followHand = () => {
    const { scrollLeft, clientWidth } = strip.current!;
    const position = scrollLeft / clientWidth;
    const nearest = Math.round(position);
    if (Math.abs(position - nearest) > 0.01) return see(position > shown ? Math.ceil(position) : Math.floor(position));
    if (nearest === shown) return;
    (document.activeElement as HTMLElement | null)?.blur();
    page.current = nearest;
    onTurn(nearest);
  };
  const takeInHand = () => {
    byHand.current = true;
  };

  return (
    <div
      ref={strip}
      className={styles.strip}
      data-turnable={turnable || undefined}
      onTouchStart={takeInHand}
      onWheel={takeInHand}
      onScroll={follow}
    >
      {children.map((child, i) => (
        <div key={i} className={styles.page} data-page inert={i !== shown}>
          {seen.includes(i) && child}
        </div>
      ))}
    </div>
  );
}
