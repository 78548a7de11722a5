import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { openForm } from './chart_form';
import { button, goBack, openSignedIn, testOnPhoneAndDesktop } from './harness';

/** What the calendars show for 29 August 2025, the seventh day of the seventh lunar month. */
const FACTS: Record<string, readonly string[]> = {
  道历: ['四七二二年', '七月初七', '道德腊之辰[道德腊，此日五帝会于西方七炁素天]'],
  佛历: ['二五六九年', '七月初七', '魁星诞 犯者削禄夺纪'],
  藏历: ['第十七饶迥木蛇年', '七月初六', '（具醉月）'],
  节日: ['七夕节', '全国测绘法宣传日', '日会'],
};

const waitForText = (page: Page, text: string) =>
  page.getByText(text, { exact: true }).filter({ visible: true }).first().waitFor();

const month = (page: Page) => page.getByRole('region', { name: /年\d+月$/ });
/** Finds a day in the shown month. The adjacent months are inert. */
const cell = (page: Page, text: string) => month(page).locator('div:not([inert]) > button', { hasText: text });

/** Waits until the month is at rest, and drags it sideways by a fraction of its width, with a pause before the release. */
async function dragMonth(page: Page, share: number) {
  await page.waitForFunction(() => document.getAnimations().every(({ playState }) => playState !== 'running'));
  const grid = await month(page).boundingBox();
  const { x, y, width } = grid!;
  const from = x + width / 2;
  await page.mouse.move(from, y + 200);
  await page.mouse.down();
  await page.mouse.move(from + share * width, y + 200, { steps: 5 });
  await page.waitForTimeout(150);
  await page.mouse.up();
}

testOnPhoneAndDesktop(
  'months change by dragging, through a leap month to a festival, and a button returns to today',
  async (size) => {
    const page = await openSignedIn(size);
    await openForm(page, '玄空飞星', { moment: '2025-07-20T09:40', matter: '闰六月' });
    await button(page, '开始分析').click();
    await button(page, '打开万年历').click();
    await waitForText(page, '六月廿六');
    await cell(page, '25').click();
    await waitForText(page, '闰六月初一');
    expect(await month(page).locator('[aria-current=date]').textContent()).toContain('20');

    await dragMonth(page, -0.1);
    await waitForText(page, '闰六月初一');
    await dragMonth(page, 0.4);
    await waitForText(page, '五月初六');
    await dragMonth(page, -0.4);
    await waitForText(page, '六月初七');
    await dragMonth(page, -0.4);
    await waitForText(page, '闰六月初八');
    await cell(page, '七夕节').click();
    await waitForText(page, '七月初七');

    for (const [name, facts] of Object.entries(FACTS)) {
      await page.getByRole('navigation', { name: '历法工具' }).getByRole('button', { name, exact: true }).click();
      for (const fact of facts) await waitForText(page, fact);
      await goBack(page);
    }

    await button(page, '今').first().click();
    await waitForText(page, '六月廿六');
  },
);
