import { Lifetime } from '../ui/lifetime';

/**
 * Tells the styles of dialogs how much of the window's height lies out of sight: the on-screen keyboard covers the page
 * in most browsers, and only the visual viewport knows of it. Gives back what ends it.
 */
export function followKeyboard() {
  const viewport = window.visualViewport;
  if (!viewport) return;
  const root = document.documentElement;
  const life = new Lifetime();
  const note = () => {
    const isZoomed = viewport.scale > 1.01;
    const above = isZoomed ? 0 : Math.round(viewport.offsetTop);
    const below = isZoomed ? 0 : Math.max(0, Math.round(root.clientHeight - viewport.offsetTop - viewport.height));
    root.style.setProperty('--hidden-above', `${above}px`);
    root.style.setProperty('--hidden-below', `${below}px`);
    document.activeElement?.closest('[role="dialog"] input')?.scrollIntoView({ block: 'nearest' });
  };
  for (const change of ['resize', 'scroll']) life.listen(viewport, change, note);
  return () => life.end();
}
