/*
 * Walks through the calendar's tools in a browser, on a phone and on a desktop. The calendar is
 * opened from a chart, which carries its day over, and a loop then checks what each tool says
 * about that day. After that, the tools are used one by one: buttons, keys and a slider lead to
 * another hour, day, term or year. All steps share one page, so a block ends with goBack before
 * the next openTool needs the navigation.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { openForm } from './helpers/chart_form';
import { button, goBack, openSignedIn, testOnPhoneAndDesktop } from './helpers/harness';

/** What each page shows for 21 December 2025, 09:40, the day of the winter solstice. */
const FACTS: Record<string, readonly string[]> = {
  黄历: [
    '(戊午)马',
    '甲子旬\n戌亥空',
    '金匮 黄道 吉',
    '寅命互禄 癸命进禄',
    '蚯蚓结 冬至 初候',
    '一九',
    '虚(鼠)',
  ],
  节气: ['2025-12-21 23:03', '大雪 2025-12-07', '小寒 2026-01-05', '白昼最短，阴阳转化。'],
  月相: ['既朔月', '上半月（渐盈）', '2 / 30 天'],
  天气: ['全国平均能量: 1.50', '土(正常>阴晴)', '范围: -28 ~ 28'],
  子午流注: ['脾经当令', '巳时 09:00~11:00', '40%'],
  九宫飞星: ['巨门', '天璇 · 摄提 · 天芮'],
};

/** How the row begins that each page highlights in its list. */
const CURRENT_ROWS: Record<string, string> = {
  节气: '冬至',
  月相: '既朔月',
  天气: '土',
  子午流注: '巳 ',
};

/**
 * Hidden pages may hold the same words, hence the filter. A locator that matches several elements
 * would throw, hence first().
 */
const waitForText = (page: Page, text: string) =>
  page.getByText(text, { exact: true }).filter({ visible: true }).first().waitFor();

const openTool = (page: Page, name: string) =>
  page
    .getByRole('navigation', { name: '历法工具' })
    .getByRole('button', { name, exact: true })
    .click();

testOnPhoneAndDesktop(
  'the tools of the calendar describe a day and navigate to others',
  async (size) => {
    const page = await openSignedIn(size);
    await openForm(page, '玄空飞星', { moment: '2025-12-21T09:40', matter: '冬至' });
    await button(page, '开始分析').click();
    await button(page, '打开万年历').click();
    // The tools show the selected day, not today.
    await page.clock.setFixedTime(new Date('2026-03-01T12:00+08:00'));
    for (const [name, facts] of Object.entries(FACTS)) {
      await openTool(page, name);
      for (const fact of facts) await waitForText(page, fact);
      const rows = await page.locator('li[aria-current]').allTextContents();
      // Without an entry the pattern is ^$, which demands that no row is marked, as an empty list
      // joins to ''. For 节气 it is ^冬至.
      expect(rows.join()).toMatch(new RegExp(`^${CURRENT_ROWS[name] ?? '$'}`));
      await goBack(page);
    }

    await openTool(page, '黄历');
    await button(page, '亥时，乙亥，凶').click();
    await waitForText(page, '22:00');
    // 亥 lasts from 21:00 to 23:00 and shows its middle, 22:00. One step to the left is 戌, with
    // 20:00.
    await page.keyboard.press('ArrowLeft');
    await page.keyboard.press('Enter');
    await waitForText(page, '20:00');
    await waitForText(page, '进人口'); // for the day, not for this hour
    await goBack(page);

    await openTool(page, '节气');
    await button(page, '立春').click();
    await waitForText(page, '2026-02-04 04:02');
    await page.keyboard.press('ArrowRight');
    await page.keyboard.press('Enter');
    await waitForText(page, '立春 2026-02-04'); // precedes 雨水
    await goBack(page);

    await openTool(page, '月相');
    const shadow = page.getByRole('img', { name: /月$/ }).locator('path').last();
    const before = await shadow.getAttribute('d');
    await button(page, '后一天').click();
    // The new day must be drawn first, or the box measured next would be that of the old shadow.
    await expect.poll(() => shadow.getAttribute('d')).not.toBe(before);
    const [left, right] = await shadow.evaluate((path: SVGPathElement) => {
      // getBBox ignores transforms, so a tilt can't distort it. The shadow has to start at the
      // left rim, -100, and end before the right one, 100.
      const { x, width } = path.getBBox();
      return [x, x + width];
    });
    expect([left, right < 100], 'the waxing moon is lit on the right').toEqual([-100, true]);
    const tilt = await shadow.evaluate((path: SVGPathElement) => path.getScreenCTM()!.b);
    expect(tilt, 'only the face of the moon turns').toBeCloseTo(0);
    await goBack(page);

    await openTool(page, '天气');
    const province = (name: string) =>
      page.getByRole('img', { name: '各省能量地图' }).locator(`path[data-name^=${name}]`);
    await province('四川').hover();
    await page.getByText('四川省能量值: -0.50').waitFor();
    await button(page, '流年').click();
    await waitForText(page, '范围: -10 ~ 10');
    await button(page, '下一流年').click();
    await waitForText(page, '全国平均能量: 7.50');
    const color = await province('海南').evaluate((path) => getComputedStyle(path).fill);
    expect(color, 'the hottest province is red').toMatch(/^color\(srgb 1 0\.298/);
    await page.getByRole('slider', { name: '阴阳尺度' }).fill('1');
    await button(page, '下一流年').click();
    await waitForText(page, '全国平均能量: 5.50'); // 丁 counts 4, and 未 half of 3
    await goBack(page);

    await openTool(page, '子午流注');
    expect(await page.locator('svg [data-current]').allTextContents()).toEqual(['脾经巳']);
    await goBack(page);

    await openTool(page, '九宫飞星');
    expect(await button(page, /宫，/).allTextContents()).toHaveLength(9);
    for (const [school, star] of [
      ['北斗', '天璇'],
      ['太乙', '摄提'],
      ['奇门', '天芮'],
      ['玄空', '巨门'],
    ]) {
      await button(page, school).click();
      await button(page, new RegExp(`^中宫，${star}，`)).waitFor();
    }
    // The loop ended with 玄空, whose names are expected here. From 2025 to 2026 the star in the
    // centre goes from 2 to 1. 震 is the seventh palace after the centre, so it gets 1 + 7 = 8,
    // which is 左辅.
    await button(page, '下一流年').click();
    for (const name of ['中宫，贪狼，吉', '震宫，左辅，吉']) await button(page, name).waitFor();
    await button(page, '奇门').click();
    await button(page, '中宫，天蓬，大凶').waitFor();
  },
);
