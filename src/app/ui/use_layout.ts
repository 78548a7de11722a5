import { useSyncExternalStore } from 'react';

export type Layout = 'phone' | 'tablet' | 'desktop';

function layoutOf(width: number, height: number): Layout {
  if (width < 600 || width <= height) return 'phone';
  return width >= 1024 ? 'desktop' : 'tablet';
}

/** Whether there is room for a navigation rail beside the content. */
export const isWide = (layout: Layout) => layout !== 'phone';

export const currentLayout = (): Layout => layoutOf(window.innerWidth, window.innerHeight);

export function useLayout(): Layout {
  return useSyncExternalStore(subscribeToWindow, currentLayout);
}

/**
 * Returns the window's width, which changes when a tablet is rotated, but not when the browser's
 * bars come and go.
 */
export const useWindowWidth = () =>
  useSyncExternalStore(subscribeToWindow, () => window.innerWidth);

function subscribeToWindow(onChange: () => void) {
  window.addEventListener('resize', onChange);
  return () => window.removeEventListener('resize', onChange);
}
