/**
 * Copies a text to the clipboard. Pages served over plain HTTP have no clipboard API and copy a
 * selection instead.
 */
export async function copyText(text: string): Promise<boolean> {
  try {
    if (navigator.clipboard) {
      await navigator.clipboard.writeText(text);
      return true;
    }
    return copySelection(text);
  } catch {
    return false;
  }
}

function copySelection(text: string): boolean {
  const focusedElement = document.activeElement as HTMLElement | null;
  const field = document.createElement('textarea');
  field.value = text;
  field.style.cssText = 'position: fixed; opacity: 0';
  document.body.append(field);
  field.select();
  const succeeded = document.execCommand('copy');
  field.remove();
  focusedElement?.focus({ preventScroll: true });
  return succeeded;
}
