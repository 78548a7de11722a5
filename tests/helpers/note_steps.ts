import type { Page } from 'playwright-core';
import { storedChart } from '../../scripts/test_kit/fixtures';
import { clickButton, openSignedIn, type PHONE } from './harness';

/** Steps that the tests of the editor share. They use the notes of charts. */

export const noteEditor = (page: Page) => page.getByRole('textbox', { name: '正文' });

export async function reopenNotes(page: Page) {
  await page.reload();
  await openNotes(page);
}

async function openNotes(page: Page) {
  await clickButton(page, '我的');
  await clickButton(page, '学习记录');
  await clickButton(page, '新居');
  await page
    .getByRole('tab', { name: '笔记' })
    .or(page.getByRole('button', { name: '笔记' }))
    .first()
    .click();
}

export async function openNotesInNewWindow(size: typeof PHONE, notes?: string) {
  const charts = [storedChart('新居', { notes }), storedChart('书房')];
  const page = await openSignedIn(size, undefined, { saved_gua_xiang_list: charts });
  await openNotes(page);
  return page;
}
