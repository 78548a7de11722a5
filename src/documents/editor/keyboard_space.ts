import { type RefObject, useEffect } from 'react';

/**
 * Ends an element where the on-screen keyboard begins, so that what stands at its lower edge stays in reach. The
 * keyboard lies over the page in most browsers and only the visual viewport tells of it.
 */
export function useKeyboardSpace(element: RefObject<HTMLElement | null>, changed: () => void) {
  useEffect(() => {
    const viewport = window.visualViewport;
    if (!viewport) return;
    let last = 0;
    const fit = () => {
      const isZoomed = viewport.scale > 1.01;
      const visibleEnd = viewport.offsetTop + viewport.height;
      const bottom = element.current?.getBoundingClientRect().bottom ?? 0;
      const covered = isZoomed ? 0 : Math.max(0, Math.round(bottom - visibleEnd));
      if (covered === last || !element.current) return;
      last = covered;
      element.current.style.paddingBottom = `${covered}px`;
      changed();
    };
    viewport.addEventListener('resize', fit);
    viewport.addEventListener('scroll', fit);
    return () => {
      viewport.removeEventListener('resize', fit);
      viewport.removeEventListener('scroll', fit);
    };
  }, [element, changed]);
}
