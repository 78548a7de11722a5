import type { Page } from 'playwright-core';
import { button, goBack } from './harness';

/** Steps that the tests of chart methods share. */

export const START_BUTTON = /^(排盘|开始分析|开始排盘)$/;

export const openSection = (page: Page, name: string) =>
  page.getByRole('navigation').getByText(name, { exact: true }).click();

/** Opens the page of a chart method, once the home page with its own button 排盘 has gone. */
export async function openMethod(page: Page, method: string) {
  await openSection(page, '工具');
  await button(page, '排盘').waitFor({ state: 'hidden' });
  await page.getByText(method, { exact: true }).click();
}

interface Occasion {
  /** Time in China. */
  moment: string;
  matter?: string;
}

/** Sets the clock, and opens the form of a chart method. */
export async function openForm(page: Page, method: string, { moment, matter }: Occasion) {
  await page.clock.setFixedTime(new Date(`${moment}+08:00`));
  await openMethod(page, method);
  await button(page, START_BUTTON).waitFor();
  if (matter) await enterMatter(page, matter);
}

export async function enterMatter(page: Page, matter: string) {
  await button(page, /^(分析|起卦)事项/).click();
  await page.getByRole('textbox', { name: /^输入(分析|起卦)事项/ }).fill(matter);
  await button(page, '确定').click();
}

/** Selects an option: a chip in the form, or an item of a dialog for longer lists. */
export async function selectOption(page: Page, label: string, value: string) {
  const chip = page.getByRole('group', { name: label }).getByRole('button', { name: value });
  if (await chip.count()) return chip.click();
  await button(page, new RegExp(`^${label}`)).click();
  await page.getByRole('dialog').getByRole('button', { name: value }).click();
}

/** Leaves the form, and opens the list of saved charts. */
export async function openRecords(page: Page) {
  await goBack(page);
  await openSection(page, '我的');
  await page.getByText('学习记录').click();
}

export async function saveAndLeave(page: Page) {
  await button(page, '保存卦象').click();
  const saved = page.getByText('卦象保存成功');
  // The next message has the same text.
  await saved.evaluate((message) => message.setAttribute('hidden', ''));
  await goBack(page);
}

export async function saveAndReopen(page: Page, matter: string) {
  await button(page, '保存卦象').click();
  await page.getByText('保存成功').waitFor();
  await goBack(page);
  await openRecords(page);
  await button(page, matter).click();
}
