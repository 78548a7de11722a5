import { hasKeyboard } from '../platform/has_keyboard';

/** A page above a root page, or a dialog. */
export const PAGE_SELECTOR = 'section[tabindex="-1"], [role="dialog"]';

const FOCUSABLE = 'a[href], button:not(:disabled), input, select, textarea, [tabindex="0"]';

/**
 * Remembers the place of an element that may be removed. Later it gives back the element, or what followed it on its
 * page, or else what stood before it. A field that nobody has asked for would open the keyboard of a phone.
 */
export function focusFallbackOf(element: HTMLElement | null): () => HTMLElement | undefined {
  const page = element?.closest(PAGE_SELECTOR) ?? document;
  const all = [...page.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const place = element ? all.indexOf(element) : -1;
  const candidates = place < 0 ? [element] : [...all.slice(place), ...all.slice(0, place).reverse()];
  const opensKeyboard = (one: HTMLElement) => one !== element && !hasKeyboard && one.matches('input, textarea');
  return () => candidates.find((one) => one?.isConnected && !opensKeyboard(one)) ?? undefined;
}
