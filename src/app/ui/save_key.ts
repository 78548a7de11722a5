import type { KeyboardEvent } from 'react';

/** Ctrl+S, on a Mac ⌘S: the browser would save the page. */
export function isSaveKey(event: KeyboardEvent): boolean {
  const isIt = event.key.toLowerCase() === 's' && (event.ctrlKey || event.metaKey) && !event.shiftKey && !event.altKey;
  if (isIt) event.preventDefault();
  return isIt;
}
