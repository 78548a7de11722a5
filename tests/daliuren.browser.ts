import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { storedPerson } from '../scripts/test_kit/fixtures';
import { enterMatter, openForm, openRecords, openSection } from './helpers/chart_form';
import {
  button,
  DESKTOP,
  goBack,
  openSignedIn,
  PHONE,
  testOnPhoneAndDesktop,
} from './helpers/harness';
import { readAsDrawn } from './helpers/page_text';

/** Returns the rows of a table: 三传 is the first, 四课 the second. */
const rowsOf = async (page: Page, table: number) =>
  (await page.locator('table').nth(table).locator('tr').allInnerTexts()).map((row) =>
    row.replace(/\s/g, ''),
  );
/** Returns what screen readers say for a section of the chart. */
const linesOf = (page: Page, section: string) =>
  page.getByRole('list', { name: section }).getByRole('listitem').allTextContents();

/** Returns the branches of the heaven plate, or the generals and stems, as they are drawn. */
const drawnPlate = (page: Page, tag: 'b' | 'span') =>
  readAsDrawn(
    page.getByRole('list', { name: '天地盘' }).locator(`xpath=preceding-sibling::*[1]//${tag}`),
  );

testOnPhoneAndDesktop(
  'casts a 大六壬 chart for a person, saves and reopens it',
  async (size, form) => {
    const people = [storedPerson('陈女士', '1963-03-04T05:06:00.000', { gender: '女' })];
    const page = await openSignedIn(size, undefined, { user_characters_list: people });
    await openForm(page, '大六壬', { moment: '2025-01-16T16:00' });
    await button(page, /^卦主信息/).click();
    await page.getByRole('dialog').getByText('陈女士').click();
    await enterMatter(page, '出行');
    await button(page, '开始分析').click();

    const read = async () => {
      await page.getByRole('heading', { name: '课名：乙酉日 第八局 干上酉' }).waitFor();
      expect(await rowsOf(page, 0)).toEqual(['财未龙〇', '父戊子贵⊙', '子癸巳虎']);
      expect(await rowsOf(page, 1)).toEqual(['龙阴阴合', '未寅寅酉', '寅酉酉乙']);
      expect(await linesOf(page, '三传')).toEqual([
        '初传：妻财未，青龙，空亡',
        '中传：父母戊子，贵人，踏空',
        '末传：子孙癸巳，白虎',
      ]);
      expect(await linesOf(page, '四课')).toEqual([
        '一课：乙上酉，六合',
        '二课：酉上寅，太阴',
        '三课：酉上寅，太阴',
        '四课：寅上未，青龙',
      ]);
      // biome-ignore format: rows of a table
      expect(await linesOf(page, '天地盘')).toEqual([
      '子上巳，白虎，遁癸', '丑上午，天空，空亡', '寅上未，青龙，空亡', '卯上申，勾陈，遁甲',
      '辰上酉，六合，遁乙', '巳上戌，朱雀，遁丙', '午上亥，螣蛇，遁丁，踏空', '未上子，贵人，遁戊，踏空',
      '申上丑，天后，遁己', '酉上寅，太阴，遁庚', '戌上卯，玄武，遁辛', '亥上辰，太常，遁壬',
    ]);
      expect(await drawnPlate(page, 'b')).toBe('戌 亥 子 丑 酉 寅 申 卯 未 午 巳 辰');
      const years = page.getByRole('definition');
      for (const text of ['女', '癸卯', '辛未', '丑']) {
        await years.getByText(text, { exact: true }).waitFor();
      }
      await page.getByText('驿马-亥 华盖-丑 劫煞-寅').waitFor();
    };
    await read();
    expect(await drawnPlate(page, 'span')).toBe(
      '丙 丁 戊 己 雀 蛇 贵 后 乙 合 阴 庚 甲 勾 玄 辛 龙 空 虎 常 〇 〇 癸 壬',
    );
    await button(page, '显示设置').click();
    await page.getByText('三宫布局').click();
    expect(await page.getByText('年命行年及神煞显示在上方').count()).toBe(form === 'phone' ? 1 : 0);
    await (form === 'phone' ? goBack(page) : page.keyboard.press('Escape'));
    await read();
    for (let time = 0; time < 2; time++) {
      await button(page, '保存卦象').click();
      await page.getByText('保存成功').waitFor();
    }
    await goBack(page);
    await openRecords(page);
    await page.getByText('出行', { exact: true }).click();
    await read();
  },
);

/** Moment, 活时, and the transmissions and name by each of the nine traditional rules. */
const LESSONS = [
  // 甲子, every branch over itself: what 寅 punishes, and on.
  ['2024-12-26T12:00', '2', '寅巳申', '自任'],
  ['2024-12-26T12:00', '12', '辰午申', '重审'], // 甲子, 辰 over 寅: 甲 overcomes it
  ['2024-12-26T12:00', '9', '子巳戌', '知一'], // 甲子, two clashes, one of them yang like the day
  ['2024-12-29T12:00', '10', '亥卯未', '涉害'], // 丁卯
  ['2024-12-28T12:00', '5', '亥申巳', '蒿矢'], // 丙寅, no clash; 亥 overcomes 丙 from afar
  ['2024-12-30T12:00', '1', '寅午午', '别责'], // 戊辰, three lessons; 癸 joins 戊
  // 庚午, four lessons without a clash: what is over 酉.
  ['2025-01-01T12:00', '1', '戌未酉', '虎视'],
  ['2025-02-14T12:00', '9', '申午午', '八专'], // 甲寅, stem and branch in one place
  ['2025-01-20T12:00', '7', '亥未丑', '无亲'], // 己丑, every branch over its opposite
];

test('shows the transmissions of the traditional rules for each kind of lesson', async () => {
  const page = await openSignedIn(DESKTOP);
  for (const [moment, hour, branches, name] of LESSONS) {
    await openForm(page, '大六壬', { moment });
    await page.getByLabel('活时选择').last().fill(hour);
    await button(page, '开始分析').click();
    await page.locator('table').first().waitFor();
    const shown = (await rowsOf(page, 0)).map((row) =>
      row.slice(1).match(/[子丑寅卯辰巳午未申酉戌亥]/),
    );
    expect([moment, hour, shown.join('')]).toEqual([moment, hour, branches]);
    await page.getByText(new RegExp(`^${name}。`)).waitFor();
    await goBack(page, '不保存');
    await goBack(page);
  }
});

test('turns the heaven plate of the 六壬式盘 until the general is above the hour', async () => {
  const page = await openSignedIn(DESKTOP);
  await openSection(page, '工具');
  await page.getByRole('tab', { name: '工具' }).click();
  await button(page, /六壬式盘/).click();
  await button(page, '丑将').click();
  await button(page, '午时').click();
  const board = page.getByRole('img', { name: '丑将加午时' });
  /**
   * Returns the direction of a branch from the center, in twelfths of a turn. Those of the earth
   * plate come first.
   */
  const directionOf = (branch: string, plate: 'earth' | 'heaven') =>
    board
      .getByText(branch, { exact: true })
      .nth(plate === 'earth' ? 0 : 1)
      .evaluate((text) => {
        const label = text.getBoundingClientRect();
        const wheel = text.closest('svg')!.getBoundingClientRect();
        const x = label.x + label.width / 2 - wheel.x - wheel.width / 2;
        const y = label.y + label.height / 2 - wheel.y - wheel.height / 2;
        return Math.round((Math.atan2(y, x) * 6) / Math.PI);
      });
  await expect.poll(() => directionOf('丑', 'heaven')).toBe(await directionOf('午', 'earth'));
  expect(await directionOf('午', 'earth')).toBe(-3); // at the top
  await page.setViewportSize(PHONE);
  await page.getByRole('listbox', { name: '时' }).press('ArrowDown');
  await page.getByRole('img', { name: '丑将加未时' }).waitFor();
});

test('clears a selected year of birth on a phone', async () => {
  const page = await openSignedIn(PHONE);
  await openForm(page, '大六壬', { moment: '2025-01-16T16:00' });
  await button(page, '年份 请选择年份').click();
  await button(page, '确定').click();
  await button(page, '年份 2025').waitFor();
  await button(page, '清除年份').click();
  await button(page, '年份 请选择年份').waitFor();
});
