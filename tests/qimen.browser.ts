import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { openForm, saveAndReopen, selectOption } from './helpers/chart_form';
import { button, goBack, openSignedIn, testOnPhoneAndDesktop } from './helpers/harness';
import { readAsDrawn } from './helpers/page_text';

/**
 * Computed by hand for 甲辰年 丙子月 甲子日 庚午时: a palace with spirit, star, door and stems, as
 * in its accessible name, and the horse of the pillar that counts.
 */
const CHARTS = [
  [
    { 时间范围: '年家奇门' },
    '阴遁七局',
    '震宫，值符，天冲，伤门，天盘壬，地盘壬，暗干丁，值符星，值使门',
    '马星:寅',
  ],
  [
    { 时间范围: '月家奇门' },
    '阴遁四局',
    '乾宫，值符，天冲，生门，天盘己，地盘丙，暗干庚，值符星',
    '马星:寅',
  ],
  [
    { 时间范围: '日家奇门' },
    '阳遁一局',
    '坎宫，值符，天蓬，休门，天盘戊，地盘戊，暗干癸，值符星，值使门',
    '马星:寅',
  ],
  [{ 时间范围: '时家奇门', 排盘方式: '阴盘' }, '阳遁四局', '乾宫，值符，天辅', '马星:申'],
  [
    { 排盘方式: '传统', 排盘类型: '飞盘' },
    '阳遁一局',
    '坤宫，九天，天英，中门，天盘乙，地盘己',
    '马星:申',
  ],
  [
    { 排盘类型: '转盘' },
    '阳遁一局',
    '乾宫，玄武，芮禽，生门，天盘壬己，地盘癸，暗干己，空亡',
    '马星:申',
  ],
] as const;

async function cast(page: Page, [choices, ju, palace, horse]: (typeof CHARTS)[number]) {
  for (const [label, value] of Object.entries(choices)) await selectOption(page, label, value);
  await button(page, '开始分析').click();
  await page.getByText(new RegExp(`^${ju}`)).waitFor();
  await button(page, new RegExp(`^${palace}`)).waitFor();
  await page.getByText(horse, { exact: true }).waitFor();
}

testOnPhoneAndDesktop('casts 奇门遁甲 by every school, saves and reopens a chart', async (size) => {
  const page = await openSignedIn(size);
  await openForm(page, '奇门遁甲', { moment: '2024-12-26T09:00', matter: '生意可做否' });
  // It was left open, so the question is asked now.
  await page.clock.setFixedTime(new Date('2024-12-26T12:00+08:00'));
  for (const chart of CHARTS.slice(0, -1)) {
    await cast(page, chart);
    if (chart[1] === '阳遁四局') {
      await button(page, '移星换斗').click();
      await page.getByRole('heading', { name: '顺转七宫' }).waitFor();
      await page.keyboard.press('Escape');
    }
    await goBack(page, '不保存');
  }
  await cast(page, CHARTS.at(-1)!);
  // Spirit above the star, door below it, the stem of the heaven plate above that of the earth
  // plate.
  expect(await readAsDrawn(button(page, /^乾宫/).locator('b'))).toBe(
    '〇 玄武 己 芮禽 壬己 生门 癸',
  );

  const read = async () => {
    for (const text of ['生意可做否', '值符:天蓬', '马星:申', '刑:己、戊', '门迫:杜门']) {
      await page
        .getByRole('region', { name: '奇门遁甲' })
        .getByText(text, { exact: true })
        .waitFor();
    }
    await button(page, /^兑宫/).click();
    const details = page.getByRole('heading', { name: '本宫位：兑宫' });
    await expect.poll(async () => (await details.boundingBox())?.y).toBeLessThan(size.height);
    const terms = (await page.locator('dt').allTextContents()).join(' ');
    expect(terms).toContain(
      '乙+丁 暗干庚+丁 休+惊 休+乙 九星: 天英 八神: 白虎 八门: 休门 地盘天干: 丁 天盘天干: 乙 暗干: 庚',
    );
    expect(await button(page, /^兑宫/).getAttribute('aria-pressed')).toBe('true');
  };
  await read();
  await saveAndReopen(page, '生意可做否');
  await read();
});
