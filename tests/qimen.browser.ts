import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { DESKTOP, openSignedIn, PHONE } from './harness';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const goBack = (page: Page) => button(page, '返回').last().click();

/** Chips stand in the form, longer lists open above it. */
async function choose(page: Page, label: string, value: string) {
  const chip = page.getByRole('group', { name: label }).getByRole('button', { name: value });
  if (await chip.count()) return chip.click();
  await button(page, new RegExp(`^${label}`)).click();
  await page.getByRole('dialog').getByRole('button', { name: value }).click();
}

/** Spirit, star, door and stems of a palace, as it is read out. */
async function palace(page: Page, name: string) {
  const label = await button(page, new RegExp(`^${name}宫`)).getAttribute('aria-label');
  return label!.split('，').slice(1).join(' ');
}

/** Worked out by hand for noon of 2024-12-26: 甲辰年 丙子月 甲子日 庚午时. */
const CHARTS = [
  [{ 时间范围: '年家奇门' }, '阴遁七局', '震', '值符 天冲 伤门 天盘壬 地盘壬 暗干丁 值符 值使'],
  [{ 时间范围: '月家奇门' }, '阴遁四局', '乾', '值符 天冲 生门 天盘己 地盘丙 暗干庚 值符'],
  [{ 时间范围: '日家奇门' }, '阳遁一局', '坎', '值符 天蓬 休门 天盘戊 地盘戊 暗干癸 值符 值使'],
  [{ 时间范围: '时家奇门', 排盘方式: '阴盘' }, '阳遁四局', '乾', '值符 天辅'],
  [{ 排盘方式: '传统', 排盘类型: '飞盘' }, '阳遁一局', '坤', '九天 天英 中门 天盘乙 地盘己'],
  [{ 排盘类型: '转盘' }, '阳遁一局', '乾', '玄武 芮禽 生门 天盘壬己 地盘癸 暗干己 空亡'],
] as const;

test.each([
  ['phone', PHONE],
  ['desktop', DESKTOP],
])('奇门遁甲 is cast by every school, read, saved and opened again, on a %s', async (_form, size) => {
  const page = await openSignedIn(size);
  await page.clock.setFixedTime(new Date('2024-12-26T12:00:00+08:00'));
  await page.getByRole('navigation').getByText('工具', { exact: true }).click();
  await page.getByText('奇门遁甲', { exact: true }).click();
  await button(page, /^分析事项/).click();
  await page.getByRole('textbox', { name: '输入分析事项' }).fill('生意可做否');
  await button(page, '确定').click();

  for (const [choices, ju, name, content] of CHARTS) {
    for (const [label, value] of Object.entries(choices)) await choose(page, label, value);
    await button(page, '开始分析').click();
    await page.getByText(new RegExp(`^${ju}`)).waitFor();
    expect(await palace(page, name)).toMatch(new RegExp(`^${content}`));
    if (ju === '阳遁四局') {
      await button(page, '移星换斗').click();
      await page.getByRole('heading', { name: '顺转七宫' }).waitFor();
      await page.keyboard.press('Escape');
    }
    if (choices === CHARTS.at(-1)![0]) break;
    await goBack(page);
    await button(page, '不保存').click();
  }

  const read = async () => {
    for (const text of ['生意可做否', '值符:天蓬', '马星:申', '刑:己、戊', '门迫:杜门'])
      await page.getByText(text, { exact: true }).last().waitFor();
    await button(page, /^兑宫/).click();
    await page.getByRole('heading', { name: '本宫位：兑宫' }).waitFor();
    await page.getByText('暗干庚+丁', { exact: true }).waitFor();
    expect(await button(page, /^兑宫/).getAttribute('aria-pressed')).toBe('true');
  };
  await read();
  await button(page, '保存卦象').click();
  await page.getByText('卦象保存成功').waitFor();
  await goBack(page);
  await goBack(page);
  await page.getByRole('navigation').getByText('我的', { exact: true }).click();
  await page.getByText('学习记录').click();
  await button(page, '生意可做否').click();
  await read();
});
