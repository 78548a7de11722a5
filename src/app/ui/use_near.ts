import { type RefObject, useEffect, useEffectEvent } from 'react';
import { scrollerOf } from './list_place';

/** How far beyond the window's edge something counts as near. */
const AHEAD = 800;

/** Takes a step when the reader comes near a mark, and again after each `change` while it stays so. */
export function useNear(mark: RefObject<HTMLElement | null>, step: () => void, change: unknown) {
  const takeStep = useEffectEvent(step);
  // biome-ignore lint/correctness/useExhaustiveDependencies: after a change the mark may still be near
  useEffect(() => {
    // One message may tell of several crossings: the last one counts.
    const watcher = new IntersectionObserver((crossings) => crossings.at(-1)!.isIntersecting && takeStep(), {
      root: scrollerOf(mark.current!),
      rootMargin: `${AHEAD}px`,
    });
    watcher.observe(mark.current!);
    return () => watcher.disconnect();
  }, [mark, change]);
}
