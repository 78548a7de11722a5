import type { Page } from 'playwright-core';
import { openRecords } from './chart_form';
import { button, goBack } from './harness';

const board = (page: Page) => page.getByRole('region', { name: '卦象' });

/** The names on the board of the open chart, and how it was cast. */
export async function readChart(page: Page) {
  await board(page).waitFor();
  const names = await board(page).getByRole('button').allTextContents();
  const way = await page.locator('dt:text-is("方式") + dd').textContent();
  return [...names, way].join(' ');
}

export async function saveAndLeave(page: Page) {
  await button(page, '保存卦象').click();
  const saved = page.getByText('卦象保存成功');
  await saved.evaluate((message) => message.setAttribute('hidden', '')); // the next one says the same
  await goBack(page);
}

/** Leaves the form and reads the saved charts about these matters, each opened from the list of records. */
export async function reopenCharts(page: Page, matters: readonly string[]) {
  await openRecords(page);
  const charts: string[] = [];
  for (const matter of matters) {
    await button(page, matter).click();
    charts.push(await readChart(page));
    await goBack(page);
  }
  return charts;
}
