import { focusHeir, PAGE } from './focus_heir';

const SEARCH = 'input[type="search"]';

/**
 * When what has the focus is removed, such as the button that deletes a row, its neighbour takes over: else who goes by
 * keyboard or ear would be back at the top of the page. A search goes on in the field that takes the place of its own,
 * as when a phone is turned.
 */
export function keepFocus() {
  addEventListener('mousedown', ({ target }) => letFocus(target as Element), true);
  let focused: Element | null = null;
  let heir = focusHeir(null);
  addEventListener('focusin', () => {
    focused = document.activeElement;
    const page = focused?.matches(SEARCH) ? focused.closest(PAGE) : null;
    const neighbour = focusHeir(focused as HTMLElement);
    heir = () => page?.querySelector<HTMLElement>(SEARCH) ?? neighbour();
  });
  const follow = () => {
    if (!focused || focused.isConnected) return;
    focused = null;
    if (document.activeElement === document.body) heir()?.focus({ preventScroll: true });
  };
  new MutationObserver(follow).observe(document.body, { childList: true, subtree: true });
}

/**
 * Safari gives a pressed button the focus only when it has a `tabindex` of its own. Without the focus a dialog wouldn't
 * know where it was opened, and would close onto the first button of the page: 返回, which the next key would press.
 */
function letFocus(pressed: Element) {
  const button = pressed.closest<HTMLElement>('button, a[href]');
  if (button && !button.hasAttribute('tabindex')) button.tabIndex = 0;
}
