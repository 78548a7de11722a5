import type { Page } from 'playwright-core';

/** Steps that every test of a chart method takes. */

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
export const goBack = (page: Page) => button(page, '返回').last().click();

const openSection = (page: Page, name: string) => page.getByRole('navigation').getByText(name, { exact: true }).click();

/** Opens the form of a method at a moment of China's clock. */
export async function openForm(page: Page, method: string, { moment, matter }: { moment: string; matter: string }) {
  await page.clock.setFixedTime(new Date(`${moment}+08:00`));
  await openSection(page, '工具');
  await page.getByText(method, { exact: true }).click();
  await button(page, /^分析事项/).click();
  await page.getByRole('textbox', { name: '输入分析事项' }).fill(matter);
  await button(page, '确定').click();
}

/** Chips stand in the form, longer lists open above it. */
export async function choose(page: Page, label: string, value: string) {
  const chip = page.getByRole('group', { name: label }).getByRole('button', { name: value });
  if (await chip.count()) return chip.click();
  await button(page, new RegExp(`^${label}`)).click();
  await page.getByRole('dialog').getByRole('button', { name: value }).click();
}

export async function saveAndReopen(page: Page, matter: string) {
  await button(page, '保存卦象').click();
  await page.getByText('卦象保存成功').waitFor();
  await goBack(page);
  await goBack(page);
  await openSection(page, '我的');
  await page.getByText('学习记录').click();
  await button(page, matter).click();
}
