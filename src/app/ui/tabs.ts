import type { KeyboardEvent } from 'react';
import { mod } from '../../calendar_core/core/numbers';

/** For the element that holds tabs: the Tab key stops there once, and the arrows lead from tab to tab. */
export const tabList = (label?: string) => ({ role: 'tablist', 'aria-label': label, onKeyDown: turnByArrows }) as const;

/** For the button of a tab. */
export const tabButton = (isShown: boolean) =>
  ({ type: 'button', role: 'tab', 'aria-selected': isShown, tabIndex: isShown ? 0 : -1 }) as const;

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 };

function turnByArrows(event: KeyboardEvent) {
  walkByArrows(event)?.click();
}

/** Leads the focus to the tab, or other button of a group, beside the one that has it; gives the button reached. */
export function walkByArrows(event: KeyboardEvent): HTMLElement | undefined {
  const step = STEPS[event.key];
  if (!step) return undefined;
  event.preventDefault();
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>('button, [role="button"]')];
  const next = buttons[mod(buttons.indexOf(event.target as HTMLElement) + step, buttons.length)];
  next.focus({ preventScroll: true });
  return next;
}
