import { focusFallbackOf, PAGE_SELECTOR } from './focus_fallback';

const SEARCH_SELECTOR = 'input[type="search"]';

/**
 * When what has the focus is removed, such as the button that deletes a row, its neighbour takes over: else who goes by
 * keyboard or ear would be back at the top of the page. A search goes on in the field that takes the place of its own,
 * as when a phone is turned.
 */
export function restoreLostFocus() {
  addEventListener('mousedown', ({ target }) => makeFocusable(target as Element), true);
  let focused: Element | null = null;
  let fallback = focusFallbackOf(null);
  addEventListener('focusin', () => {
    focused = document.activeElement;
    const page = focused?.matches(SEARCH_SELECTOR) ? focused.closest(PAGE_SELECTOR) : null;
    const neighbour = focusFallbackOf(focused as HTMLElement);
    fallback = () => page?.querySelector<HTMLElement>(SEARCH_SELECTOR) ?? neighbour();
  });
  const follow = () => {
    if (!focused || focused.isConnected) return;
    focused = null;
    if (document.activeElement === document.body) fallback()?.focus({ preventScroll: true });
  };
  new MutationObserver(follow).observe(document.body, { childList: true, subtree: true });
}

/**
 * Safari gives a pressed button the focus only when it has a `tabindex` of its own. Without the focus a dialog wouldn't
 * know where it was opened, and would close onto the first button of the page: 返回, which the next key would press.
 */
function makeFocusable(pressed: Element) {
  const button = pressed.closest<HTMLElement>('button, a[href]');
  if (button && !button.hasAttribute('tabindex')) button.tabIndex = 0;
}
