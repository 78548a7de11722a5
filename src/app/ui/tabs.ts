import type { KeyboardEvent } from 'react';
import { mod } from '../../calendar_core/core/numbers';

/** Props for a container of tabs. It has one tab stop, and the arrow keys move from tab to tab. */
export const tabListProps = (label?: string) =>
  ({ role: 'tablist', 'aria-label': label, onKeyDown: selectByArrowKey }) as const;

/** Props for the button of a tab. */
export const tabProps = (isShown: boolean) =>
  ({ type: 'button', role: 'tab', 'aria-selected': isShown, tabIndex: isShown ? 0 : -1 }) as const;

const ARROW_STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 };

function selectByArrowKey(event: KeyboardEvent) {
  moveFocusByArrowKey(event)?.click();
}

/** Focuses the previous or next tab, or button of a group. Returns the newly focused element. */
export function moveFocusByArrowKey(event: KeyboardEvent): HTMLElement | undefined {
  const step = ARROW_STEPS[event.key];
  if (!step) return undefined;
  event.preventDefault();
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('button, [role="button"]')];
  const next = buttons[mod(buttons.indexOf(event.target as HTMLElement) + step, buttons.length)];
  next.focus({ preventScroll: true });
  return next;
}
