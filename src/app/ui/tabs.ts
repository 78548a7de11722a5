import type { KeyboardEvent } from 'react';
import { mod } from '../../calendar_core/core/numbers';

/** For the element that holds tabs: the Tab key stops there once, and the arrows lead from tab to tab. */
export const tabList = (label?: string) => ({ role: 'tablist', 'aria-label': label, onKeyDown: turnByArrows }) as const;

/** For the button of a tab. */
export const tabButton = (isShown: boolean) =>
  ({ type: 'button', role: 'tab', 'aria-selected': isShown, tabIndex: isShown ? 0 : -1 }) as const;

const STEPS: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 };

function turnByArrows(event: KeyboardEvent<HTMLElement>) {
  const step = STEPS[event.key];
  if (!step) return;
  event.preventDefault();
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')];
  const next = tabs[mod(tabs.indexOf(event.target as HTMLElement) + step, tabs.length)];
  next.focus({ preventScroll: true });
  next.click();
}
