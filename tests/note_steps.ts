import type { Page } from 'playwright-core';
import { storedChart } from '../scripts/trial/samples';
import { openSignedIn, type PHONE, tap } from './harness';

/** Steps that every test of the editor takes: it is tried with the notes of charts. */

export const textOf = (page: Page) => page.getByRole('textbox', { name: '正文' });

export async function reopenNotes(page: Page) {
  await page.reload();
  await openNotes(page);
}

async function openNotes(page: Page) {
  await tap(page, '我的');
  await tap(page, '学习记录');
  await tap(page, '新居');
  await page
    .getByRole('tab', { name: '笔记' })
    .or(page.getByRole('button', { name: '笔记' }))
    .first()
    .click();
}

export async function openNoteOf(size: typeof PHONE, notes?: string) {
  const charts = [storedChart('新居', { notes }), storedChart('书房')];
  const page = await openSignedIn(size, undefined, { saved_gua_xiang_list: charts });
  await openNotes(page);
  return page;
}
