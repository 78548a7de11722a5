import { type RefObject, useEffect, useEffectEvent } from 'react';
import { scrollParentOf } from './scroll_parent';

/** How far beyond the window's edge something counts as near. */
const ROOT_MARGIN_PX = 800;

/** Takes a step when the reader comes near a mark, and again after each `change` while it stays so. */
export function useIntersection(target: RefObject<HTMLElement | null>, step: () => void, change: unknown) {
  const onIntersect = useEffectEvent(step);
  // biome-ignore lint/correctness/useExhaustiveDependencies: after a change the mark may still be near
  useEffect(() => {
    // One message may tell of several crossings: the last one counts.
    const watcher = new IntersectionObserver((crossings) => crossings.at(-1)!.isIntersecting && onIntersect(), {
      root: scrollParentOf(target.current!),
      rootMargin: `${ROOT_MARGIN_PX}px`,
    });
    watcher.observe(target.current!);
    return () => watcher.disconnect();
  }, [target, change]);
}
