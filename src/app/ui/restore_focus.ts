import { focusFallbackOf, PAGE_SELECTOR } from './focus_fallback';

const SEARCH_SELECTOR = 'input[type="search"]';

/**
 * Moves the focus to a neighbor when the focused element is removed, as by a row's delete button.
 * Otherwise, keyboard and screen reader users would be back at the top of the page. A search
 * continues in the field that replaces its own, as when a phone is rotated.
 */
export function restoreFocusOnRemoval() {
  addEventListener('mousedown', ({ target }) => makeFocusable(target as Element), true);
  let focused: Element | null = null;
  let fallback = focusFallbackOf(null);
  addEventListener('focusin', () => {
    focused = document.activeElement;
    const page = focused?.matches(SEARCH_SELECTOR) ? focused.closest(PAGE_SELECTOR) : null;
    const neighbor = focusFallbackOf(focused as HTMLElement);
    fallback = () => page?.querySelector<HTMLElement>(SEARCH_SELECTOR) ?? neighbor();
  });
  const onMutation = () => {
    if (!focused || focused.isConnected) return;
    focused = null;
    if (document.activeElement === document.body) fallback()?.focus({ preventScroll: true });
  };
  new MutationObserver(onMutation).observe(document.body, { childList: true, subtree: true });
}

/**
 * Safari only focuses a pressed button that has a `tabindex`. Without the focus, a dialog wouldn't
 * know where it was opened, and would close onto the first button of the page: 返回, which the next
 * key would press.
 */
function makeFocusable(pressed: Element) {
  const button = pressed.closest<HTMLElement>('button, a[href]');
  if (button && !button.hasAttribute('tabindex')) button.tabIndex = 0;
}
