import { isValidElement, type ReactNode } from 'react';
import type { AsyncResource } from '../net/async_resource';
import { type DialogOptions, type PageOptions, pages } from './pages';

/**
 * How long a tap waits for the code of a page. After that, the page opens with a loading indicator.
 */
const LOADING_DELAY_MS = 100;

interface OpenPageOptions extends PageOptions {
  /** Resource that the page depends on. Defaults to the code of its view. */
  needs?: AsyncResource<unknown>;
}

/** Opens a page above the current one. Resolves to the value it is closed with, if any. */
export function openPage<T = unknown>(
  view: ReactNode,
  { needs = codeOf(view), ...options }: OpenPageOptions = {},
) {
  const open = () => pages.open('page', view, options) as Promise<T | undefined>;
  return !needs || needs.value ? open() : openWhenLoaded(needs, open);
}

const codeOf = (view: ReactNode) =>
  isValidElement(view) ? (view.type as { code?: AsyncResource<unknown> }).code : undefined;

let pending: AsyncResource<unknown> | undefined;

/**
 * Opens the page once its code is loaded or the delay is over, unless the user has navigated away.
 * Ignores repeated taps.
 */
async function openWhenLoaded<T>(
  code: AsyncResource<unknown>,
  open: () => Promise<T | undefined>,
): Promise<T | undefined> {
  if (pending === code) return undefined;
  const { section, top } = pages;
  pending = code;
  await Promise.race([
    code.start(),
    new Promise((resolve) => setTimeout(resolve, LOADING_DELAY_MS)),
  ]);
  if (pending === code) pending = undefined;
  return section === pages.section && top === pages.top ? open() : undefined;
}

export const openDialog = <T = unknown>(view: ReactNode, options?: DialogOptions) =>
  pages.open('dialog', view, options) as Promise<T | undefined>;

/** Opens a panel at the bottom edge. */
export const openSheet = <T = unknown>(view: ReactNode, options?: DialogOptions) =>
  pages.open('sheet', view, options) as Promise<T | undefined>;
