import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { enterMatter, openForm, saveAndLeave, selectOption } from './helpers/chart_form';
import { button, goBack, openSignedIn, testOnPhoneAndDesktop } from './helpers/harness';
import { readChart, readSavedCharts } from './helpers/hexagram_steps';
import { readAsDrawn } from './helpers/page_text';

async function markLines(page: Page) {
  await button(page, '三爻为阳').press('Space');
  for (const line of ['五爻', '二爻']) await button(page, `${line}为动爻`).press('Space');
}

/**
 * Returns how many coins show their inscription. Together they count 6, and 1 for each of these;
 * odd sums are yang lines.
 */
const obversesOf = (page: Page) =>
  button(page, /^在线摇卦/)
    .locator('[style*=rotateX]')
    .evaluateAll(
      (coins) =>
        coins.filter((coin) => new DOMMatrix(getComputedStyle(coin).transform).m22 > 0.9).length,
    );

/**
 * Throws the coins six times. Five throws are rejected but kept, and after the sixth, the user is
 * asked before a restart.
 */
async function throwCoins(page: Page) {
  for (let count = 1; count <= 6; count++) {
    await button(page, /^在线摇卦/).click();
    await page.getByText(`在线摇卦（${count}/6）`).waitFor();
    const line = await page
      .getByRole('img', { name: new RegExp(`^${'初二三四五上'[count - 1]}爻：`) })
      .getAttribute('aria-label');
    await expect
      .poll(() => obversesOf(page))
      .toSatisfy((shown: number) => (shown % 2 === 1) === line!.includes('阳'));
    if (count !== 5) continue;
    await button(page, '开始分析').click();
    await page.getByText('摇卦未完成').waitFor();
    expect(await page.getByText('摇卦完成！').count()).toBe(0);
  }
  await page.getByText('摇卦完成！').waitFor();
  await button(page, /^在线摇卦/).click();
  await page.getByRole('dialog').getByText('是否重新摇卦？').waitFor();
  await button(page, '取消').click();
}

testOnPhoneAndDesktop(
  'casts 六爻 by every method, saves and reopens the charts',
  async (size, form) => {
    const page = await openSignedIn(size);
    await openForm(page, '六爻', { moment: '2025-01-16T16:00:00' });
    const cast = async (method: string, enter?: (page: Page) => Promise<unknown>) => {
      await selectOption(page, '起卦方式', method);
      await enterMatter(page, `以${method}问事`);
      await enter?.(page);
      await button(page, '开始分析').click();
      const chart = await readChart(page);
      if (method === '指定') {
        const texts = page
          .getByRole('region', { name: '卦象' })
          .locator('[data-spirit], div[aria-hidden] > :first-child');
        expect(await readAsDrawn(texts)).toMatch(
          /^玄 兄壬戌大海水 父己巳大林木 虎 子壬申剑锋金 兄己未天上火 /,
        );
      }
      await saveAndLeave(page);
      return chart;
    };
    const charts = [
      await cast('摇卦', throwCoins),
      await cast('指定', markLines),
      await cast('时间'),
      await cast('数字', () => page.getByLabel('数字输入').fill('００１２')),
    ];
    await selectOption(page, '起卦方式', '摇卦'); // which still has the coins of the first question
    await button(page, '开始分析').click();
    await page.getByText('沿用上一卦吗？').waitFor();
    await page.getByRole('dialog').getByRole('button', { name: '返回' }).click();
    if (form === 'desktop') {
      await button(page, '开始分析').click();
      await page.getByRole('dialog').getByRole('button', { name: '沿用' }).click();
      expect(await readChart(page)).toBe(charts[0]);
      await goBack(page, '不保存');
      await button(page, /^在线摇卦/).click();
      await button(page, '重新摇卦').click();
      await page.getByText('在线摇卦（0/6）').waitFor();
    }
    expect(charts.slice(1)).toEqual([
      '天泽履 火雷噬嗑 指定起卦 1○01○1 1×01×1',
      '泽火革 泽山咸 农历起卦 ○01110 ×01110',
      '天泽履 兑为泽 数字起卦(0012) 11011○ 11011×',
    ]);
    expect(charts[0]).toContain('在线摇卦');
    const matters = ['摇卦', '指定', '时间', '数字'].map((method) => `以${method}问事`);
    expect(await readSavedCharts(page, matters)).toEqual(charts);
  },
);
