import { pages } from './pages';

/** Browsers count the clicks of a mouse, but not slow taps. */
const DOUBLE_TAP = { milliseconds: 500, distance: 24 };

/**
 * Ignores the second click of a double click or double tap if the first one has opened or closed a
 * page or dialog. It would hit what is under the pointer now: an option of a new form, the backdrop
 * that closes a new dialog, or the back button of the page below.
 */
export function ignoreStraySecondClicks() {
  let top = pages.top;
  let last: PointerEvent | undefined;
  window.addEventListener(
    'click',
    (event) => {
      const isSecond = event.detail > 1 || (last !== undefined && isSecondTap(event, last));
      const isStray = isSecond && pages.top !== top;
      top = pages.top;
      last = event;
      if (!isStray) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}

const isSecondTap = (event: PointerEvent, last: PointerEvent) =>
  event.pointerType === 'touch' &&
  event.timeStamp - last.timeStamp < DOUBLE_TAP.milliseconds &&
  Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY) < DOUBLE_TAP.distance;
