import type { Page } from 'playwright-core';
import { openSignedIn, type PHONE } from './harness';

/** Steps that every test of the editor takes: it is tried with the notes of charts. */

const chart = (id: string, matter: string, notes?: string) =>
  JSON.stringify({
    id,
    shuShuType: 'BaZhai',
    guaZhu: matter,
    qiGuaShiXiang: matter,
    qiGuaTime: '2024-05-01T10:00:00.000',
    notes,
    paiPanParams: { orientation: '坐北朝南', gender: '男', year: 1990 },
    savedTime: '2024-05-01T10:00:00.000',
  });

export const tap = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last().click();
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
  const charts = [chart('r1', '新居', notes), chart('r2', '书房')];
  const page = await openSignedIn(size, undefined, { saved_gua_xiang_list: charts });
  await openNotes(page);
  return page;
}
