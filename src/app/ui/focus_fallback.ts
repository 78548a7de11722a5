import { hasKeyboard } from '../platform/has_keyboard';

/** Matches a page above a root page, or a dialog. */
export const PAGE_SELECTOR = 'section[tabindex="-1"], [role="dialog"]';

/** Covered pages and those of other sections are inert. */
const FOCUSABLE =
  ':is(a[href], button:not(:disabled), input, select, textarea, [tabindex="0"]):not([inert] *)';

/**
 * Remembers an element that may be removed. The returned function finds it, or else the next
 * element on its page, or else the previous one. Skips other text fields where focusing one would
 * open a phone's keyboard.
 */
export function focusFallbackOf(element: HTMLElement | null): () => HTMLElement | undefined {
  const page = element?.closest(PAGE_SELECTOR) ?? document;
  const focusable = [...page.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const index = element ? focusable.indexOf(element) : -1;
  const next = focusable.slice(index + 1);
  const previous = focusable.slice(0, index).reverse();
  const others = index < 0 ? [] : [...next, ...previous];
  const opensKeyboard = (other: HTMLElement) => !hasKeyboard && other.matches('input, textarea');
  return () => {
    if (element?.isConnected) return element;
    return others.find((other) => other.isConnected && !opensKeyboard(other));
  };
}
