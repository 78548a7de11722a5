import { type RefObject, useEffect, useEffectEvent } from 'react';
import { scrollParentOf } from './scroll_parent';

/** Distance from the window's edge that still counts as in view. */
const ROOT_MARGIN_PX = 800;

/**
 * Calls `callback` when the target comes into view, and again whenever `dependency` changes while
 * it stays there.
 */
export function useIntersection(
  target: RefObject<HTMLElement | null>,
  callback: () => void,
  dependency: unknown,
) {
  const onIntersect = useEffectEvent(callback);
  // biome-ignore lint/correctness/useExhaustiveDependencies: after a change, the target may still be in view
  useEffect(() => {
    const onCrossing = (entries: IntersectionObserverEntry[]) => {
      const latest = entries.at(-1)!; // a single call may report several crossings
      if (latest.isIntersecting) onIntersect();
    };
    const observer = new IntersectionObserver(onCrossing, {
      root: scrollParentOf(target.current!),
      rootMargin: `${ROOT_MARGIN_PX}px`,
    });
    observer.observe(target.current!);
    return () => observer.disconnect();
  }, [target, dependency]);
}
