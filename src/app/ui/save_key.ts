import type { KeyboardEvent } from 'react';

/** Whether a key event is Ctrl+S, or ⌘S on a Mac. Keeps the browser from saving the page. */
export function interceptSaveKey(event: KeyboardEvent): boolean {
  const isSave =
    event.key.toLowerCase() === 's' &&
    (event.ctrlKey || event.metaKey) &&
    !event.shiftKey &&
    !event.altKey;
  if (isSave) event.preventDefault();
  return isSave;
}
