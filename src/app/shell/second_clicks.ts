import { pages } from './pages';

/**
 * Ignores the second click of a double click if the first one has opened or closed a page or dialog. It would hit what is
 * under the pointer now: an option of a new form, the backdrop that closes a new dialog, or the back button of the page
 * below.
 */
export function ignoreStraySecondClicks() {
  let top = pages.top;
  window.addEventListener(
    'click',
    (event) => {
      const isStray = event.detail > 1 && pages.top !== top;
      top = pages.top;
      if (!isStray) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}
