import { type RefObject, useEffect } from 'react';
import { Lifetime } from '../lifetime';
import { capturePointer } from './drag';

const DRAG_THRESHOLD_PX = 5;
const LINE_HEIGHT_PX = 40;

/** Lets the user scroll a horizontal strip by mouse, with the wheel or by dragging, as by touch. */
export function useMouseScroll(strip: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const element = strip.current!;
    const life = new Lifetime();
    life.listen<WheelEvent>(element, 'wheel', (event) => scrollByWheel(element, event), {
      passive: false,
    });
    life.listen<PointerEvent>(element, 'pointerdown', (event) => {
      if (event.pointerType === 'mouse' && event.button === 0) dragStrip(element, event);
    });
    return () => life.end();
  }, [strip]);
}

/** At the end of the strip, the wheel scrolls the page. */
function scrollByWheel(element: HTMLElement, event: WheelEvent) {
  if (event.ctrlKey || Math.abs(event.deltaX) > Math.abs(event.deltaY)) return;
  const before = element.scrollLeft;
  element.scrollLeft +=
    event.deltaY * (event.deltaMode === WheelEvent.DOM_DELTA_LINE ? LINE_HEIGHT_PX : 1);
  if (element.scrollLeft !== before) event.preventDefault();
}

function dragStrip(element: HTMLElement, { clientX, pointerId }: PointerEvent) {
  const life = new Lifetime();
  const start = element.scrollLeft;
  let dragged = false;
  life.listen<PointerEvent>(element, 'pointermove', (event) => {
    dragged ||= Math.abs(event.clientX - clientX) > DRAG_THRESHOLD_PX;
    if (!dragged) return;
    capturePointer(element, pointerId);
    element.scrollLeft = start + clientX - event.clientX;
  });
  for (const type of ['pointerup', 'pointercancel']) life.listen(window, type, () => life.end());
}
