import { observable, reaction, runInAction } from 'mobx';
import { type RefObject, useEffect } from 'react';
import { Lifetime } from '../lifetime';

/** Height in pixels of the area that is hidden at the bottom of the window. */
const keyboardInset = observable.box(0);

/**
 * Tracks what the on-screen keyboard leaves visible. It covers the page in most browsers, and only
 * the visual viewport reports it. Also sets CSS variables for dialogs. Returns a function that
 * stops it.
 */
export function trackKeyboardInset() {
  const viewport = window.visualViewport;
  if (!viewport) return;
  const root = document.documentElement;
  const life = new Lifetime();
  const update = () => {
    const isZoomed = viewport.scale > 1.01;
    const above = isZoomed ? 0 : Math.round(viewport.offsetTop);
    const below = isZoomed
      ? 0
      : Math.max(0, Math.round(root.clientHeight - viewport.offsetTop - viewport.height));
    root.style.setProperty('--hidden-above', `${above}px`);
    root.style.setProperty('--hidden-below', `${below}px`);
    runInAction(() => keyboardInset.set(below));
    document.activeElement?.closest('[role="dialog"] input')?.scrollIntoView({ block: 'nearest' });
  };
  for (const type of ['resize', 'scroll']) life.listen(viewport, type, update);
  return () => life.end();
}

/** Pads an element where the keyboard covers it, so that its last controls stay in reach. */
export function useKeyboardPadding(element: RefObject<HTMLElement | null>, onChange?: () => void) {
  useEffect(
    () =>
      reaction(
        () => keyboardInset.get(),
        (below) => {
          const { bottom } = element.current!.getBoundingClientRect();
          const end = document.documentElement.clientHeight - below;
          element.current!.style.paddingBottom = `${Math.max(0, Math.round(bottom - end))}px`;
          onChange?.();
        },
      ),
    [element, onChange],
  );
}
