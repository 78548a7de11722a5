import { focusHeir } from './focus_heir';

/**
 * When what has the focus is removed, such as the button that deletes a row, its neighbour takes over: else who goes by
 * keyboard or ear would be back at the top of the page.
 */
export function keepFocus() {
  let focused: Element | null = null;
  let heir = focusHeir(null);
  addEventListener('focusin', () => {
    focused = document.activeElement;
    heir = focusHeir(focused as HTMLElement);
  });
  const follow = () => {
    if (!focused || focused.isConnected) return;
    focused = null;
    if (document.activeElement === document.body) heir()?.focus({ preventScroll: true });
  };
  new MutationObserver(follow).observe(document.body, { childList: true, subtree: true });
}
