import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { storedPerson } from '../scripts/test_kit/fixtures';
import { openForm, START_BUTTON, selectOption } from './helpers/chart_form';
import { button, DESKTOP, openSignedIn } from './helpers/harness';
import { pickOwner } from './helpers/layout_checks';

/**
 * Returns a digest of the texts, colors and places of all that the chart shows, and of its canvas.
 */
const appearanceOf = (page: Page) =>
  page.evaluate(async () => {
    const wheel = document.querySelector('section[aria-label="星盘"]');
    const chart = wheel ?? [...document.querySelectorAll('section[tabindex="-1"]')].at(-1)!;
    const parts = [...chart.querySelectorAll('*')].map((element) => {
      const { color, backgroundColor, fill, borderStyle, borderColor } = getComputedStyle(element);
      const { x, y, width, height } = element.getBoundingClientRect();
      const content =
        element instanceof HTMLCanvasElement ? element.toDataURL() : element.textContent;
      return [
        content,
        color,
        backgroundColor,
        fill,
        borderStyle,
        borderColor,
        x,
        y,
        width,
        height,
      ].join();
    });
    const digest = await crypto.subtle.digest(
      'SHA-256',
      new TextEncoder().encode(parts.join('\n')),
    );
    return new Uint8Array(digest).join();
  });

/**
 * Expects that a click on an option changes the appearance, and that one on it or on `initial`
 * restores it.
 */
async function expectChange(name: string, option: Locator, initial = option) {
  const page = option.page();
  const before = await appearanceOf(page);
  await option.click();
  await expect.poll(() => appearanceOf(page), { message: name }).not.toBe(before);
  await initial.click();
  await expect.poll(() => appearanceOf(page), { message: `${name}, restored` }).toBe(before);
}

/** Returns the names of the options in each group of buttons, and of the selected ones. */
const readGroups = (page: Page) =>
  page.getByRole('group').evaluateAll((groups) => {
    const textsOf = (group: Element, selector: string) =>
      [...group.querySelectorAll(selector)].map(({ textContent }) => textContent);
    return groups.map((group) => ({
      label: group.getAttribute('aria-label')!,
      options: textsOf(group, '[aria-pressed]'),
      selected: textsOf(group, '[aria-pressed=true]'),
    }));
  });

/** Enough for all groups but the shensha. */
const MAX_OPTIONS = 33;

interface Tested {
  method: string;
  birth?: string;
  /** Options and groups that don't affect this chart. */
  ineffective?: string;
}

test.each<Tested>([
  { method: '奇门遁甲' },
  { method: '大六壬' },
  { method: '六爻' },
  { method: '梅花易数' },
  { method: '小六壬' },
  { method: '玄空飞星', ineffective: '飞星信息及排龙诀显示在上方' },
  { method: '四柱八字', birth: '2025-08-10T23:30:00.000', ineffective: '胎命身逆向排列' },
  {
    method: '紫微斗数',
    birth: '2025-08-10T23:30:00.000',
    ineffective: '三方四正颜色突出 使用节气四柱',
  },
  {
    method: '七政四余',
    birth: '1990-05-21T00:30:00.000',
    ineffective: `子 太阳起生时顺数至日出 上升与日同络 九<秋分>十 小限立春交脱 平气法 日出没时辰 卯昼酉夜 果老化曜 区分夜福点
      顶星圈起 显示全年流月 流年切换 点击转宫 流年神煞选择`,
  },
])(
  'each display setting of $method changes the chart',
  async ({ method, birth = '', ineffective = '' }) => {
    const people = birth ? [storedPerson('王女士', birth, { gender: '女' })] : [];
    const page = await openSignedIn(DESKTOP, undefined, { user_characters_list: people });
    await openForm(page, method, { moment: '2025-07-25T08:05' });
    if (birth) await pickOwner(page, '王女士');
    if (method === '梅花易数') await selectOption(page, '起卦方式', '时间');
    await button(page, START_BUTTON).click();
    await button(page, '显示设置').click();
    const isEffective = (name: string) => !ineffective.split(/\s+/).includes(name);

    await page.getByRole('switch').first().waitFor(); // otherwise the test would pass without any
    const switches = await page.getByRole('switch').all();
    for (const option of switches) await option.check(); // colors of hidden items have no effect
    for (const option of switches) {
      const name = await option.evaluate(
        (input) => input.closest('label')!.firstChild!.firstChild!.textContent!,
      );
      if (isEffective(name)) await expectChange(name, option);
    }
    for (const { label, options, selected } of (await readGroups(page)).filter(({ label }) =>
      isEffective(label),
    )) {
      const option = (name: string) =>
        page
          .getByRole('group', { name: label, exact: true })
          .getByRole('button', { name, exact: true });
      const [initial] = selected.length === 1 ? selected : [];
      for (const name of options
        .slice(0, MAX_OPTIONS)
        .filter((name) => name !== initial && isEffective(name))) {
        await expectChange(name, option(name), option(initial ?? name));
      }
    }
  },
);
