import type { Page } from 'playwright-core';

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

const goBack = (page: Page) => button(page, '返回').last().click();

/** Opens the form of a method at this moment. */
export async function openFormAt(page: Page, moment: string, method: string) {
  await page.clock.setFixedTime(new Date(`${moment}+08:00`));
  await page.getByRole('navigation').getByText('工具', { exact: true }).click();
  await page.getByText(method, { exact: true }).click();
}

/** Chips stand in the form, longer lists open above it. */
export async function chooseCasting(page: Page, way: string) {
  const chips = page.getByRole('group', { name: '起卦方式' });
  await button(page, /^分析事项/).waitFor();
  if (await chips.count()) return chips.getByRole('button', { name: way }).click();
  await button(page, /^起卦方式/).click();
  await page.getByRole('dialog').getByRole('button', { name: way }).click();
}

export async function enterMatter(page: Page, matter: string) {
  await button(page, /^分析事项/).click();
  await page.getByRole('textbox', { name: '输入分析事项' }).fill(matter);
  await button(page, '确定').click();
}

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
  await saved.waitFor();
  await goBack(page);
  await saved.waitFor({ state: 'hidden' });
}

/** Reads the saved charts about these matters, each opened from the list of records. */
export async function reopenCharts(page: Page, matters: readonly string[]) {
  await goBack(page);
  await page.getByRole('navigation').getByText('我的', { exact: true }).click();
  await page.getByText('学习记录').click();
  const charts: string[] = [];
  for (const matter of matters) {
    await button(page, matter).click();
    charts.push(await readChart(page));
    await goBack(page);
    await board(page).waitFor({ state: 'detached' });
  }
  return charts;
}
