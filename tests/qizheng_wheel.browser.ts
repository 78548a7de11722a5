import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { storedPerson } from '../scripts/test_kit/fixtures';
import { openMethod } from './helpers/chart_form';
import { boxAtRest, button, openSignedIn, PHONE, testOnPhoneAndDesktop } from './helpers/harness';

async function openWheel(size: typeof PHONE, switches = {}) {
  const people = [storedPerson('甲先生', '1990-05-06T08:05:00.000')];
  const page = await openSignedIn(size, undefined, { user_characters_list: people, ...switches });
  await openMethod(page, '七政四余');
  await button(page, '选择命主').click();
  await button(page, /^命主信息/).click();
  await page.getByRole('dialog').getByText('甲先生', { exact: true }).click();
  await button(page, /^(排盘|开始排盘)$/).click();
  return page;
}

/**
 * Returns a point of the wheel. `radius` is in units of 1/1040 of its width, `angle` in degrees
 * from the right.
 */
async function pointOf(page: Page, radius: number, angle: number) {
  const { x, y, width } = await boxAtRest(page.getByRole('region', { name: '星盘' }));
  const radians = (angle * Math.PI) / 180;
  const distance = (radius * width) / 1040;
  return [
    x + width / 2 + Math.cos(radians) * distance,
    y + width / 2 + Math.sin(radians) * distance,
  ] as const;
}

/** Returns a text that changes with the content of the canvas. */
const canvasContent = (page: Page) =>
  page.evaluate(() =>
    document.querySelector<HTMLCanvasElement>('canvas')!.toDataURL().slice(-20_000),
  );

testOnPhoneAndDesktop(
  'the wheel rotates its palaces, describes spirits, jumps to an age and zooms in',
  async (size) => {
    // 角距线 and 点击转宫 are off by default.
    const switches = { qzsy_xianshi_4: true, qzsy_xianshi_28: true };
    const page = await openWheel(size, switches);
    const click = async (radius: number, angle: number) =>
      page.mouse.click(...(await pointOf(page, radius, angle)));

    await expect.poll(() => canvasContent(page)).not.toMatch(/^A+$/);
    const natal = await canvasContent(page);
    await click(195, 45);
    await expect.poll(() => canvasContent(page)).not.toBe(natal);
    await click(100, 45);
    await expect.poll(() => canvasContent(page)).toBe(natal);

    await page.mouse.move(...(await pointOf(page, 300, 10)));
    await page.mouse.down();
    await page.mouse.move(...(await pointOf(page, 250, 90)));
    await page.mouse.up();
    await expect
      .poll(() => page.locator('canvas ~ svg g').getAttribute('transform'))
      .toMatch(/^rotate\((89|90)/);

    await page.mouse.move(...(await pointOf(page, 430, 75)));
    await page.mouse.down();
    const spirits = page.getByRole('dialog', { name: '子宫 本命神煞' });
    await spirits.waitFor();
    await page.mouse.up();
    await page.keyboard.press('Escape');
    await spirits.waitFor({ state: 'detached' });

    await click(490, 331);
    await button(page, /^流年 (1999|2000)-/).waitFor();

    await page.mouse.dblclick(...(await pointOf(page, 300, 200)));
    await expect.poll(() => page.locator('canvas').nth(1).isVisible()).toBe(true);
  },
);

test('a tap on an age compares the birth with that year, and one on the center ends it unless it is double', async () => {
  const page = await openWheel(PHONE);
  await page.mouse.click(...(await pointOf(page, 490, 331)));
  await button(page, /^流年 (1999|2000)-/).waitFor();
  await page.mouse.dblclick(...(await pointOf(page, 0, 0)));
  await page.waitForTimeout(400); // a tap takes effect when no second one can follow
  expect(await button(page, /^流年/).getAttribute('aria-pressed')).toBe('true');
  await page.mouse.click(...(await pointOf(page, 0, 0)));
  await page.getByRole('button', { name: /^流年/, pressed: false }).waitFor();
});
