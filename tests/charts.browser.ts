/*
 * Tests in a browser how charts are cast, annotated, saved, restored after a reload and browsed by
 * keys, mouse and touch. Each test signs in a page of its own, some with preferences stored
 * beforehand, and reads the result from the page through helpers such as natalPillars. An unsaved
 * chart outlives its page through the stored preferences, so a test has to wait until it is stored
 * before it reloads or closes the page. Hours pass by setting the page's clock, not by waiting.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { storedChart, storedPerson } from '../scripts/test_kit/fixtures';
import { openMethod, openSection } from './helpers/chart_form';
import {
  boxAtRest,
  button,
  DESKTOP,
  FORM_FACTORS,
  goBack,
  openSignedIn,
  PHONE,
  readPreferences,
  storePreferences,
  waitForFocus,
  waitUntilStored,
} from './helpers/harness';
import { touch } from './helpers/native_input';
import { noteEditor } from './helpers/note_steps';
import { readAsDrawn } from './helpers/page_text';

/** Returns the cells of the row with this label, from left to right. */
const rowOf = (page: Page, label: string) =>
  page
    .getByRole('row')
    .filter({ has: page.getByRole('rowheader', { name: label }) })
    .getByRole('cell')
    .allTextContents();

/** Returns the pillars, each with the stage of life of the day stem. */
async function natalPillars(page: Page) {
  // rowOf doesn't wait and would return empty lists while the table is still missing.
  await page.getByRole('table', { name: '四柱' }).waitFor();
  const stems = await rowOf(page, '天干');
  const branches = await rowOf(page, '地支');
  const stages = await rowOf(page, '星运');
  // Joins the rows column by column, such as 己 + 卯 + 病. Columns for luck periods can precede those
  // of the birth, so the last four are year, month, day and hour.
  return stems.map((stem, i) => stem + branches[i] + stages[i]).slice(-4);
}

/** Opens what sets the values of these rows of a form, and closes it without a choice. */
async function cancelRows(page: Page, ...rows: RegExp[]) {
  for (const row of rows) {
    await button(page, row).click();
    await page.getByRole('dialog').waitFor();
    await page.keyboard.press('Escape');
    // The next round waits for a dialog again and would be content with the old one if that were
    // still closing.
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  }
}

test.each(FORM_FACTORS)(
  'casts, annotates, saves, reopens and deletes a chart, on a %s',
  async (_form, size) => {
    const page = await openSignedIn(size);
    await openMethod(page, '四柱八字');
    await page.getByLabel('命主姓名').fill('李明');
    for (const name of [/^出生地点/, '四川省', '成都市', '武侯区']) {
      await button(page, name).click();
    }
    // Phones label this button 排盘 and desktops 开始分析.
    await button(page, /^(排盘|开始分析)$/).click();
    const pillars = await natalPillars(page);

    await page.getByRole('tab', { name: '解读' }).click();
    await page.getByRole('heading', { name: '阴阳五行基础理论' }).waitFor();
    await page.getByRole('tab', { name: '笔记' }).click();
    await noteEditor(page).click();
    await page.keyboard.type('日主偏弱，喜用印比');
    await page.getByRole('tab', { name: '排盘' }).click();

    // The chart isn't saved yet, so going back raises a question. Escape has to leave the chart
    // open, as it is saved right after.
    await goBack(page);
    await page.getByRole('heading', { name: '未保存' }).waitFor();
    await page.keyboard.press('Escape');
    await button(page, '保存卦象').click();
    await page.getByText('八字保存成功').waitFor();
    await goBack(page);
    await page.getByLabel('命主姓名').fill('王芳'); // without entering her date of birth
    await button(page, /^(排盘|开始分析)$/).click();
    const question = page.getByRole('dialog', { name: '沿用上一位的出生资料吗？' });
    // Declining has to clear what the form still holds of the first person. The place of birth,
    // chosen above, is therefore unset again.
    await question.getByRole('button', { name: '返回' }).click();
    await button(page, '出生地点 请选择出生地点').waitFor();
    await goBack(page);
    await openSection(page, '我的');
    await page.getByText('学习记录').click();
    // Two quick clicks still have to open the chart once, because a single goBack further down
    // must lead to the list with its delete button.
    await page.getByText('李明', { exact: true }).dblclick();
    expect(await natalPillars(page)).toEqual(pillars);
    await page.getByRole('tab', { name: '笔记' }).click();
    await expect.poll(() => noteEditor(page).textContent()).toBe('日主偏弱，喜用印比');
    await page.getByRole('tab', { name: '排盘' }).click();
    await goBack(page);

    await button(page, /^删除/).click();
    await page.getByRole('dialog').getByRole('button', { name: '删除' }).click();
    await page.getByText('记录已删除').waitFor();
    await expect.poll(() => page.getByText('李明', { exact: true }).count()).toBe(0);
  },
);

test('restores an unsaved chart with its note once after a phone has discarded the page', async () => {
  const page = await openSignedIn(PHONE);
  await openMethod(page, '六爻');
  await button(page, '开始分析').click();
  await page.getByRole('tab', { name: '笔记' }).click();
  await noteEditor(page).click();
  await page.keyboard.type('动爻在二');
  await page.getByText('有未保存的修改').waitFor();
  await page.getByRole('tab', { name: '笔记' }).locator('i').waitFor(); // a dot
  // The message and the dot don't prove that the note has reached the storage. The page is closed
  // below, and the other window can restore just what is stored.
  await waitUntilStored(page, '动爻在二');
  // A page of the same browser context shares its storage, so it could restore the chart as well.
  // It must not do so while the first window is open.
  const otherWindow = await page.context().newPage();
  await otherWindow.goto(page.url());
  await otherWindow.getByRole('navigation').waitFor();
  expect(await noteEditor(otherWindow).count()).toBe(0); // the first window still has it open
  await page.close();
  // By then, a chart without any input is discarded.
  await otherWindow.clock.setFixedTime(Date.now() + 70 * 60_000);
  // The window looks for unsaved charts again when it loads. By now the first one is closed, so
  // the chart is free to be restored here.
  await otherWindow.reload();
  await expect.poll(() => noteEditor(otherWindow).textContent()).toBe('动爻在二');

  await otherWindow.getByRole('tab', { name: '排盘' }).click();
  await goBack(otherWindow, '不保存');
  // Another reload shows that the discarded chart has left the storage too and doesn't come back.
  await otherWindow.reload();
  await openSection(otherWindow, '我的');
  expect(await noteEditor(otherWindow).count()).toBe(0);
});

test('restores a chart without any input within an hour only', async () => {
  const page = await openSignedIn(PHONE);
  await openMethod(page, '奇门遁甲');
  await button(page, '开始分析').click();
  const chart = page.getByRole('region', { name: '奇门遁甲' });
  // There is no typed text to look for, so the name of the preference has to do.
  await waitUntilStored(page, 'unsaved_charts');
  await page.reload();
  await chart.waitFor();
  const later = await page.context().newPage();
  await page.close();
  // Set before the page is loaded, so that the app finds 70 minutes gone, more than the hour
  // allowed, when it first looks at the stored chart.
  await later.clock.setFixedTime(Date.now() + 70 * 60_000);
  await later.goto(page.url());
  // The count below doesn't wait. Once the home page stands, a restored chart would have had its
  // chance to appear.
  await later.getByRole('region', { name: '今日卦象' }).waitFor();
  await expect.poll(async () => (await readPreferences(later)).unsaved_charts ?? []).toEqual([]);
  expect(await later.getByRole('region', { name: '奇门遁甲' }).count()).toBe(0);
});

test('keeps an unsaved chart that cannot be opened until the user deletes it', async () => {
  const page = await openSignedIn(PHONE);
  const { user_id: userId } = await readPreferences(page);
  const record = storedChart('旧版', {
    shuShuType: 'QiMenDunJia',
    paiPanParams: { school: '刻家奇门' },
  });
  // Each entry is a JSON text with the id of its user. The record inside names a school that can't
  // be interpreted, which causes the message awaited below.
  await storePreferences(page, {
    unsaved_charts: [JSON.stringify({ id: '1', userId, record: JSON.parse(record) })],
  });
  // The order matters: 保留 leaves the one entry in place, so the second round can find it after its
  // reload and delete it.
  for (const [answer, count] of [
    ['保留', 1],
    ['删除', 0],
  ] as const) {
    await page.reload();
    await page.getByText('无法识别的时间范围：刻家奇门').waitFor();
    await goBack(page);
    await page.getByRole('dialog').getByRole('button', { name: answer }).click();
    await expect
      .poll(async () => (await readPreferences(page)).unsaved_charts ?? [])
      .toHaveLength(count);
  }
});

test('computes the right pillars for births at the boundaries of days, solar terms and clock changes', async () => {
  const urumqi = {
    fullAddress: '新疆维吾尔自治区 乌鲁木齐市 天山区',
    latitude: 43.8,
    longitude: 87.6,
  };
  const page = await openSignedIn(PHONE, undefined, {
    user_characters_list: [
      storedPerson('子夜', '2000-01-01T23:30:00.000'),
      storedPerson('立春前', '2024-02-04T16:00:00.000'),
      storedPerson('立春后', '2024-02-04T17:00:00.000'),
      // Devices in China skip this hour, since daylight saving time began in that night.
      storedPerson('夏令时', '1988-04-17T02:30:00.000'),
      storedPerson('乌鲁木齐', '2000-01-02T00:10:00.000', urumqi),
    ],
  });
  await openMethod(page, '四柱八字');
  await button(page, '选择命主').click();

  // Works from the form and returns to it, so calls can follow each other. The chart isn't saved,
  // hence the answer 不保存 on the way back.
  const pillarsOf = async (name: string) => {
    await button(page, /^命主信息/).click();
    await page.getByRole('dialog').getByText(name, { exact: true }).click();
    await button(page, '排盘').click();
    const pillars = await natalPillars(page);
    await goBack(page);
    await button(page, '不保存').click();
    return pillars.join(' ');
  };
  // A birth at 23:30 on 1 January counts to the next day here: the day is 己未, not 戊午, and the hour
  // is the first one, 甲子.
  expect(await pillarsOf('子夜')).toBe('己卯病 丙子绝 己未冠带 甲子绝');
  // In 2024, 立春 fell at 16:27 on 4 February, between the two births. Year and month change from 癸卯
  // 乙丑 to 甲辰 丙寅, while the day stays 戊戌.
  expect(await pillarsOf('立春前')).toBe('癸卯沐浴 乙丑养 戊戌墓 庚申病');
  expect(await pillarsOf('立春后')).toBe('甲辰冠带 丙寅长生 戊戌墓 辛酉死');
  // 丑 lasts from 01:00 to 03:00. If the device moved the skipped 02:30 on to 03:30, the hour would
  // become 寅.
  expect(await pillarsOf('夏令时')).toBe('戊辰墓 丙辰墓 壬寅病 辛丑衰');
  // Switched on after the other births, whose pillars are expected by clock time.
  await page.getByRole('switch', { name: '真太阳时' }).click();
  // At 87.6° east the sun is (120 - 87.6) × 4, or about 130 minutes, behind China's clock. So
  // 00:10 on 2 January becomes about 22:00 on the day before, which gives the day 戊午 and the hour
  // 亥.
  expect(await pillarsOf('乌鲁木齐')).toBe('己卯沐浴 丙子胎 戊午帝旺 癸亥绝');
});

test('shows a house with its owner and matter, and reopens it as it was saved', async () => {
  const people = [storedPerson('陈先生', '1962-03-04T05:06:00.000')];
  const page = await openSignedIn(PHONE, undefined, { user_characters_list: people });
  await openMethod(page, '八宅');
  await button(page, /^卦主信息/).click();
  await page.getByRole('dialog').getByText('陈先生').click();
  await button(page, /^起卦事项/).click();
  await page.getByRole('textbox', { name: '输入起卦事项' }).fill('卧室放哪里');
  await button(page, '确定').click();
  // The second text is cancelled and must not replace the first one, which read expects in the
  // chart. The rows closed without a choice below must keep their values likewise.
  await button(page, /^起卦事项/).click();
  await page.getByRole('textbox', { name: '输入起卦事项' }).fill('厨房');
  await button(page, '取消').click();
  await button(page, /^住宅朝向/).click();
  await page.getByRole('dialog').getByText('坐西朝东').click();
  await cancelRows(page, /^卦主信息/, /^选择时间/, /^住宅朝向/, /^年份/);
  await button(page, '开始分析').click();

  const read = async () => {
    const chart = page.getByRole('region', { name: '八宅' });
    for (const text of ['陈先生', '坐西朝东 · 男 · 1962年', '卧室放哪里', '宅卦：兑宅（西四宅）']) {
      await chart.getByText(text, { exact: true }).waitFor();
    }
    // With south at the top.
    expect(await readAsDrawn(chart.locator('button b'))).toBe(
      '六煞 五鬼 天医 绝命 兑宅 伏位 延年 祸害 生气',
    );
    // With south at the top, northwest is the lower right cell, the last of the nine listed above,
    // and thus 生气.
    await button(page, /^西北/).click();
    await page.getByRole('heading', { name: '生气（吉）' }).waitFor();
  };
  await read();
  await button(page, '保存卦象').click();
  await page.getByText('卦象保存成功').waitFor();
  await goBack(page);
  await goBack(page);
  await openSection(page, '我的');
  await page.getByText('学习记录').click();
  await button(page, '卧室放哪里').click();
  await read();
});

test('closes the message that offers to save a chart together with the chart', async () => {
  const page = await openSignedIn(PHONE);
  await openMethod(page, '六爻');
  await button(page, '开始分析').click();
  await page.getByRole('tab', { name: '笔记' }).click();
  await noteEditor(page).click();
  await page.keyboard.type('动爻在二');
  await button(page, '保存笔记').click();
  await page.getByText('请先保存卦象，才能保存笔记').waitFor();
  await page.getByRole('tab', { name: '排盘' }).click();
  await goBack(page, '不保存');
  // A message marked data-leaving is already on its way out and no longer counts.
  const message = page.locator('[role="status"] > :not([data-leaving])', {
    hasText: '请先保存卦象',
  });
  // It would time out after eight seconds.
  await expect.poll(() => message.count(), { timeout: 3000 }).toBe(0);
});

test('screen readers get each line of a board as a whole', async () => {
  const page = await openSignedIn(DESKTOP);
  await openMethod(page, '六爻');
  await button(page, '开始分析').click();
  const line = page.getByRole('region', { name: '卦象' }).getByText('上爻，');
  // A range yields a rectangle for each line that its text is broken into. Counting the different
  // tops therefore gives the number of rows, and more than one means that the text wraps.
  const rows = await line.evaluate((element) => {
    const range = document.createRange();
    range.selectNodeContents(element);
    return new Set([...range.getClientRects()].map(({ top }) => top)).size;
  });
  expect(rows).toBe(1);
});

test('the Tab key reaches every option of a form', async () => {
  const page = await openSignedIn(DESKTOP);
  await openMethod(page, '六爻');
  // 指定 is one option among several. The Tab key has to stop at the next one instead of leaving the
  // group, and Enter then selects it, which brings up 在线摇卦.
  await button(page, '指定').focus();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await button(page, /^在线摇卦/).waitFor();
});

test('returns the focus from the button of a message to where it was', async () => {
  const page = await openSignedIn(DESKTOP);
  await openSection(page, '我的');
  await button(page, '我的命库').click(); // a hidden page between the chart and the message
  await page.getByRole('heading', { name: '我的命库' }).waitFor();
  await openMethod(page, '六爻');
  await button(page, '开始分析').click();
  await page.getByRole('tab', { name: '笔记' }).click();
  await noteEditor(page).click();
  await page.keyboard.type('动爻在二');
  await button(page, '保存笔记').press('Enter');
  await page.getByRole('status').getByRole('button', { name: '保存卦象' }).press('Enter');
  await page.getByText('卦象保存成功').waitFor();
  // The button that was pressed vanishes with its message. Without care the focus would be lost
  // with it, and keyboard users would have to start over.
  await waitForFocus(button(page, '保存笔记'));
});

test('warns at sign-out that an unsaved chart would be lost if the storage is full', async () => {
  const page = await openSignedIn(DESKTOP);
  await page.evaluate(() => {
    // Makes later writes to IndexedDB in this page fail as if the quota were used up. It has to
    // precede the chart, and a reload would undo it.
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('', 'QuotaExceededError');
    };
  });
  await openMethod(page, '四柱八字');
  await button(page, '开始分析').click();
  await page.getByText('关闭页面后未保存的内容会丢失').waitFor();
  await openSection(page, '设置');
  await button(page, '退出登录').click();
  await page.getByText('有排盘或笔记尚未保存').waitFor();
});

test('arrow keys and the mouse browse luck periods, and every day can be scrolled above the tab bar of a phone', async () => {
  const page = await openSignedIn(PHONE);
  // Births near a term have few years before 大运.
  await page.clock.setFixedTime(new Date('2025-06-21T12:00:00+08:00'));
  await openMethod(page, '四柱八字');
  await cancelRows(page, /^出生地点/);
  await button(page, '排盘').click();
  await page.getByRole('table', { name: '四柱' }).waitFor();
  const strip = (name: string) => page.getByRole('region', { name });
  const selected = (name: string) => strip(name).locator('[aria-pressed=true]').textContent();

  // aria-current marks the year of the clock, whereas aria-pressed, read by selected, marks the
  // chosen one.
  expect(await strip('流年').locator('[aria-current]').textContent()).toContain('2025年');
  await strip('流年').getByRole('button').first().focus();
  await page.keyboard.press('ArrowRight');
  expect(await selected('流年')).toContain('2岁');
  // The months of a chart start with 立春 in February, so the eleventh starts with 大雪. In the second
  // year, 2026, that is 7 December, as the first day confirms.
  await strip('流月').getByRole('button').nth(10).click();
  const firstDay = strip('流日').getByRole('button').first();
  const { x, width } = await boxAtRest(firstDay);
  expect(await firstDay.textContent()).toContain('廿九12/7');
  // Drags the strip 200 pixels to the left and returns how far the first day is from where it
  // should be then, x - 200. Snapping may account for less than the width of one day.
  const drag = async () => {
    const { y } = await boxAtRest(firstDay);
    await page.mouse.move(x + 200, y + 10);
    await page.mouse.down();
    await page.mouse.move(x, y + 10, { steps: 4 });
    await page.mouse.up();
    return Math.abs((await boxAtRest(firstDay)).x - (x - 200));
  };
  // Repeated, since the strip can still move down on a busy machine. It snaps to a whole day.
  await expect.poll(drag).toBeLessThan(width);
  // A drag ends with the release of the button over a day, which must not select that day.
  expect(await strip('流日').locator('[aria-pressed=true]').count()).toBe(0);
  await strip('流日').getByRole('button').nth(20).focus();
  await page.keyboard.press('ArrowRight');
  await page
    .getByRole('table', { name: '四柱' })
    .getByRole('columnheader', { name: '流日' })
    .waitFor();
  await page.mouse.move(200, 300);
  await page.mouse.wheel(0, 5000);
  const bar = await page.getByRole('tablist').boundingBox();
  await expect
    .poll(async () => {
      // Measured anew on each poll, as the wheel's scrolling goes on for a while. The strip's
      // lower edge has to end up above the bar.
      const { y, height } = (await strip('流日').boundingBox())!;
      return y + height < bar!.y;
    })
    .toBe(true);

  await page.setViewportSize({ width: 844, height: 390 });
  await strip('流年').scrollIntoViewIfNeeded();
  const decades = await boxAtRest(strip('大运'));
  const years = await boxAtRest(strip('流年'));
  expect(decades.y + decades.height).toBeLessThan(years.y);
});

test('ignores a swipe to the right on the first tab of a phone', async () => {
  const page = await openSignedIn(PHONE);
  await openMethod(page, '四柱八字');
  await button(page, '排盘').click();
  await page.getByRole('tab', { name: '解读' }).click();
  await page.getByRole('heading', { name: '阴阳五行基础理论' }).click();
  const strip = page.locator('[data-page]').first().locator('..');
  // As browsers may do by themselves.
  await strip.evaluate((element) => element.scrollTo({ left: 300, behavior: 'instant' }));
  // The strip has to undo the foreign scrolling by itself before the swipe starts, or the swipe
  // would begin between two tabs.
  await expect.poll(() => strip.evaluate(({ scrollLeft }) => scrollLeft)).toBe(0);
  await touch(page, 'touchStart', { x: 60, y: 500 });
  for (let x = 80; x <= 340; x += 20) {
    await touch(page, 'touchMove', { x, y: 500 });
    // Short pauses spread the moves over time, as a finger does.
    await page.waitForTimeout(10);
  }
  await touch(page, 'touchEnd');
  // Nothing is supposed to change, so there is nothing to poll for. A wrongly started change of
  // tabs gets time to show.
  await page.waitForTimeout(500);
  expect(await page.getByRole('tab', { name: '解读' }).getAttribute('aria-selected')).toBe('true');
});
