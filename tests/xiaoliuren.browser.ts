import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openForm, openRecords, saveAndLeave } from './helpers/chart_form';
import {
  button,
  DESKTOP,
  goBack,
  openSignedIn,
  PHONE,
  testOnPhoneAndDesktop,
} from './helpers/harness';

/**
 * What handbooks of the 道家 school list for the palaces: spirit, areas of life, stems and
 * branches, trigrams, realms. Wide windows only show the names by default.
 */
const PALACES = [
  '大安 青龙 事业/命宫 甲丁/寅卯 震/巽 人天权 修天艺',
  '留连 腾蛇 田宅/奴仆 丁己/辰巳 坤/艮 修天奸 佛天福',
  '速喜 朱雀 感情/夫妻 丙辛/午未 离 佛天贵 畜天破',
  '赤口 白虎 疾厄/兄弟 庚癸/申酉 乾/兑 畜天刃 仙天寿',
  '小吉 玄武 驿马/子女 壬甲/戌亥 坎 仙天文 鬼天驿',
  '空亡 勾陈 福德/父母 戊乙/子丑 坤/艮 鬼天厄 人天孤',
];

/**
 * Returns the palaces in the order of the board, those of 江氏 with the lessons that fall on them.
 */
async function readChart(page: Page) {
  const cells = page.getByRole('region', { name: /^[三六]宫$/ }).getByRole('button');
  await cells.first().waitFor();
  const texts = await cells.allTextContents();
  return texts
    .map(
      (text) =>
        text.slice(0, 2) + (texts.length === 6 ? (text.match(/^..([日时刻数/]*)/)?.[1] ?? '') : ''),
    )
    .join(' ');
}

/**
 * Charts of the fifth day of the third month at 辰: school, time type or numbers, the resulting
 * palaces, and how the form explains them.
 */
const CASTS = [
  ['道家', '月日时', '速喜 大安 小吉', '月、日、时依次得天宫、地宫、人宫'],
  ['道家', '时刻分', '小吉 留连 留连', '时、刻、分依次得天宫、地宫、人宫'],
  ['道家', '3 8 5', '速喜 赤口 留连', '三个数字依次得天宫、地宫、人宫'],
  ['江氏', '日时', '留连 速喜时 赤口 大安 空亡 小吉日', '日、时依次得第一课、第二课'],
  ['江氏', '时刻', '留连 速喜 赤口 大安 空亡 小吉时/刻', '时、刻依次得第一课、第二课'],
  ['江氏', '7', '留连 速喜 赤口 大安数 空亡 小吉时', '数字、时辰依次得第一课、第二课'],
];

testOnPhoneAndDesktop(
  'casts 小六壬 by every method of both schools, saves and reopens the charts',
  async (size, form) => {
    const page = await openSignedIn(size);
    await openForm(page, '小六壬', { moment: '2024-04-13T08:00' });

    for (const [school, input, chart, explanation] of CASTS) {
      await button(page, school).click();
      await page.getByText(`流派：${school}`).waitFor();
      const numbers = /\d/.test(input) ? input.split(' ') : [];
      await button(page, numbers.length ? '数字' : '时间').click();
      if (numbers.length) {
        await button(page, '开始分析').click();
        await page.getByText('请填写数字').waitFor();
        await page.getByText('数字输入模式').waitFor();
      } else await button(page, input).click();
      await page.getByText(`数去：${explanation}`).waitFor();
      const fields = numbers.length > 1 ? ['数字一', '数字二', '数字三'] : ['数字输入'];
      for (const [i, number] of numbers.entries()) await page.getByLabel(fields[i]).fill(number);
      await button(page, '开始分析').click();
      expect(await readChart(page)).toBe(chart);
      if (school === '道家' && form === 'phone') {
        const cells = page.getByRole('region', { name: '三宫' }).getByRole('button');
        const labels = await cells.evaluateAll((all) =>
          all.map((cell) => cell.getAttribute('aria-label')!.slice(3)),
        );
        expect(PALACES).toEqual(expect.arrayContaining(labels));
      }
      // 辰 is earth, and its palace wood.
      if (input === '7') await button(page, /小吉.*自身\/官鬼.*辰$/).waitFor();
      await saveAndLeave(page);
    }

    await openRecords(page);
    for (const [i, [, , chart]] of [...CASTS].reverse().entries()) {
      await page.getByText('未设置起卦事项').nth(i).click();
      expect(await readChart(page)).toBe(chart);
      if (i === 5) break;
      await goBack(page);
    }

    // The first chart is open: tests its palaces, their directions, and the panel that a password
    // unlocks.
    await button(page, /小吉/).click();
    await page.getByText('小吉在北方').waitFor();
    await button(page, '八卦八方').click();
    await page.getByText('天盘在外 人盘在内').waitFor();
    if (form === 'phone') await button(page, '关闭').click();
    for (let tap = 0; tap < 6; tap++) await button(page, /小吉/).click();
    await button(page, '确定').click();
    await page.getByText('密码错误').waitFor();
    await page.getByPlaceholder('请输入密码').fill('qomtev');
    await button(page, '确定').click();
    const ninePalaces = page.getByRole('region', { name: '九宫' });
    await ninePalaces.waitFor();
    const firstCell = ninePalaces.locator('> *').first();
    expect(await firstCell.textContent()).toBe('速喜离文臣巨门巽');
    await button(page, '选择时间').click();
    await page.getByRole('listbox', { name: '年', exact: true }).press('ArrowDown');
    await button(page, '确定').click();
    await expect.poll(() => firstCell.textContent()).toBe('速喜离文臣贪狼巽');
  },
);

test.each([
  ['phone', PHONE, false, false],
  ['desktop', DESKTOP, false, false],
  ['phone', PHONE, false, true],
  ['desktop', DESKTOP, true, false],
])('八卦八方 has the chosen colors, on a %s', async (_, size, liushen, bagua) => {
  const settings = {
    xiaoliuren_daojia_colorful_liushen: liushen,
    xiaoliuren_daojia_colorful_bagua: bagua,
  };
  const page = await openSignedIn(size, undefined, settings);
  await openForm(page, '小六壬', { moment: '2024-04-13T08:00' });
  await button(page, '开始分析').click();
  await button(page, '八卦八方').click();
  await page.getByText('天盘在外 人盘在内').waitFor();
  const texts = page.getByRole('figure').locator('b');
  const colors = await texts.evaluateAll((all) => all.map((one) => getComputedStyle(one).color));
  const areColorful = [0, 1].map(
    (part) => new Set(colors.filter((_, i) => i % 2 === part)).size > 1,
  );
  expect([colors.length, ...areColorful]).toEqual([32, liushen, bagua]);
});
