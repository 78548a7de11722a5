/**
 * Keeps the browser from scrolling while the user drags something, and from detecting a fling,
 * which would swallow the next tap. Returns a function that stops it.
 */
export function preventScrollWhileDragging(
  element: HTMLElement,
  isDragged: () => boolean,
): () => void {
  const preventScroll = (event: TouchEvent) => isDragged() && event.preventDefault();
  element.addEventListener('touchmove', preventScroll, { passive: false });
  return () => element.removeEventListener('touchmove', preventScroll);
}

/**
 * Captures the pointer for a drag, so that other elements don't react to it. WebKit still fires a
 * click on the element where the drag ends, which is suppressed.
 */
export function capturePointer(element: Element, pointerId: number) {
  if (element.hasPointerCapture(pointerId)) return;
  element.setPointerCapture(pointerId);
  element.addEventListener('lostpointercapture', suppressClick, { once: true });
}

/**
 * The click fires when the press ends, and the timer after both. Clicks by keyboard have no detail.
 */
function suppressClick() {
  const stopClick = (click: MouseEvent) => {
    if (click.detail > 0) click.stopPropagation();
  };
  window.addEventListener('click', stopClick, { capture: true });
  setTimeout(() => window.removeEventListener('click', stopClick, { capture: true }));
}
