import type { ReactNode } from 'react';
import { type DialogOptions, type PageOptions, pages } from './pages';

/** Opens a page above the current one; completes with the value it is closed with, or nothing. */
export const openPage = <T = unknown>(view: ReactNode, options?: PageOptions) =>
  pages.open('page', view, options) as Promise<T | undefined>;

export const openDialog = <T = unknown>(view: ReactNode, options?: DialogOptions) =>
  pages.open('dialog', view, options) as Promise<T | undefined>;

/** Opens a panel from the lower edge. */
export const openSheet = <T = unknown>(view: ReactNode, options?: DialogOptions) =>
  pages.open('sheet', view, options) as Promise<T | undefined>;
