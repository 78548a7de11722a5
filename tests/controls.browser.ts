/*
 * Drives the app's pages in a real browser and checks what they show after input by mouse, wheel,
 * key or finger. Each test opens its own page at desktop or phone size, in some cases with stored
 * people, charts or settings, so the tests depend on no order among themselves and share just the
 * stored person below. Within a test the order matters: later steps start from the selection,
 * focus or scroll position left by earlier ones. Moments are fixed, which lets charts and dates be
 * compared with literal text. Results that appear with a delay are polled or waited for, and
 * positions are measured once the element rests.
 */
import { expect, test } from 'vitest';
import { storedChart, storedPerson } from '../scripts/test_kit/fixtures';
import { openForm, openSection, START_BUTTON } from './helpers/chart_form';
import {
  boxAtRest,
  button,
  chooseFiles,
  clickButton,
  DESKTOP,
  goBack,
  openSignedIn,
  PHONE,
  waitForFocus,
} from './helpers/harness';
import { pickOwner } from './helpers/layout_checks';
import { captureDownload, swipe } from './helpers/native_input';
import { noteEditor, openNotesInNewWindow, reopenNotes } from './helpers/note_steps';
import { expectPageText, open } from './helpers/page_text';

/**
 * Controls beside the main flows of the other tests: ways to do the same by mouse, key or finger,
 * and rarer choices.
 */

const WOMAN = storedPerson('王女士', '1990-05-20T08:30:00.000', { gender: '女' });

test('colors, aligns and inserts paragraphs of a note', async () => {
  const page = await openNotesInNewWindow(DESKTOP);
  const text = noteEditor(page);
  await text.click();
  await page.keyboard.type('甲');
  // Selects the character just typed, so that the color chosen next has text to apply to.
  await page.keyboard.press('Shift+Home');
  await clickButton(page, '文字颜色');
  await clickButton(page, '红');
  await clickButton(page, '居中');
  // Walks through the two characters, 上 first. After that insertion the caret is in the new
  // paragraph, so "below" means below 上, not below 甲. This gives 上, 下, 甲 rather than 上, 甲, 下.
  for (const place of '上下') {
    await clickButton(page, '段落操作');
    await clickButton(page, new RegExp(`^在${place}方插入段落`));
    await page.keyboard.type(place);
  }
  await clickButton(page, '保存笔记');
  await page.getByText('笔记已保存').waitFor();
  await reopenNotes(page);
  // Read after the notes are opened again, so this checks what was saved and not just the state of
  // the editor. The locator is resolved anew at each poll and therefore finds the reopened text.
  await expect.poll(() => text.locator('> p').allTextContents()).toEqual(['上', '下', '甲']);
  const styleOf = (name: string) =>
    text
      .getByText(name)
      .evaluate((one) => [getComputedStyle(one).color, getComputedStyle(one).textAlign]);
  // Browsers report computed colors in rgb() form however the style was written, hence the literal
  // below.
  const [color, align] = await styleOf('甲');
  expect([color, align]).toEqual(['rgb(229, 57, 53)', 'center']);

  await text.getByText('甲').click();
  // End and Shift+Home select the whole line wherever the click put the caret; the last shortcut
  // turns it into a heading of level 2. Control+Alt+0 below makes it a paragraph again, which the
  // direct p children prove, as a heading would be missing from them.
  for (const key of ['End', 'Shift+Home', 'Control+Alt+2']) await page.keyboard.press(key);
  await text.getByRole('heading', { name: '甲', level: 2 }).waitFor();
  await page.keyboard.press('Control+Alt+0');
  await clickButton(page, '文字颜色');
  await clickButton(page, '清除颜色');
  await expect.poll(() => text.locator('> p').allTextContents()).toEqual(['上', '下', '甲']);
  // Compares with a paragraph for which no color was chosen, so the default text color needn't be
  // spelled out here.
  expect((await styleOf('甲'))[0]).toBe((await styleOf('上'))[0]);
});

test('adds a paragraph after a click below the text', async () => {
  // The note holds a heading and no paragraph, so there is no empty line below it that could take
  // the typed text.
  const title = { type: 'heading', content: { level: 1, text: [{ text: '题' }] } };
  const page = await openNotesInNewWindow(DESKTOP, JSON.stringify({ blocks: [title] }));
  const { x, y, height } = await boxAtRest(noteEditor(page).getByText('题'));
  // Aims 100 pixels under the lower edge of the heading, where the note has no text.
  await page.mouse.click(x + 20, y + height + 100);
  await page.keyboard.type('续');
  // Matches children of any kind, so a surplus empty block would fail the test too.
  await expect.poll(() => noteEditor(page).locator('> *').allTextContents()).toEqual(['题', '续']);
});

test('turns the wheels of a date by mouse, by their arrows and by keys', async () => {
  const page = await openSignedIn(DESKTOP);
  await openForm(page, '八宅', { moment: '2025-07-25T08:05' });
  await clickButton(page, /时间/);
  const wheel = (name: string) => page.getByRole('listbox', { name, exact: true });
  await wheel('时').hover();
  // One large wheel event turns a single step, from 8 to 9, however far it scrolls.
  await page.mouse.wheel(0, 120);
  await expectPageText(page, '[✓9时]');
  await wheel('时').getByRole('option', { name: '10时' }).click();
  await expectPageText(page, '[✓10时]');
  await wheel('时').hover();
  // Small events add up instead: six of 10 make 60 pixels and turn 10 into 12, though the single
  // event of 120 above turned just one step.
  for (let move = 0; move < 6; move++) await page.mouse.wheel(0, 10); // two steps on a trackpad
  await expectPageText(page, '[✓12时]');
  await open(page, '日：下一项', '[✓26日]');
  // End and Home jump to the last and first entry, so the minute becomes 59 and the month 1, from
  // which the arrows go to 2 and back.
  await wheel('分').press('End');
  await expectPageText(page, '[✓59分]');
  await wheel('月').press('Home');
  await open(page, '月：下一项', '[✓2月]');
  await open(page, '月：上一项', '[✓1月]');
  // Both events are sent inside one call in the page, which leaves no pause between key and click,
  // unlike two separate calls from the test. The step from 26 to 27 must count even though the
  // wheel has had no time to settle before the date is confirmed.
  await wheel('日').evaluate((element) => {
    element.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }));
    [...document.querySelectorAll('button')]
      .find(({ textContent }) => textContent === '确定')!
      .click(); // at once
  });
  // Gathers the result of all the wheels: month 1 by Home and the arrows, day 27 by the last key,
  // hour 12 by the trackpad, minute 59 by End.
  await expectPageText(page, '2025-01-27 12:59');
});

test('chooses a year from a wheel on a phone', async () => {
  const page = await openSignedIn(PHONE);
  await openForm(page, '八宅', { moment: '2025-07-25T08:05' });
  await open(page, /^年份/, '## 选择年份 年:');
  // Steps from 2025, the year of the form's moment, to 2024.
  await page.getByRole('listbox', { name: '年' }).press('ArrowUp');
  await clickButton(page, '确定');
  await page.getByText('年份：2024').waitFor();
});

test('opens another article of the knowledge base beside a chart', async () => {
  const page = await openSignedIn(DESKTOP);
  await openForm(page, '六爻', { moment: '2025-07-25T08:05' });
  await button(page, START_BUTTON).click();
  await page.getByRole('tab', { name: '解读' }).click();
  await open(page, '知识库', '## 知识库 [关闭] [');
  await open(page, /^六爻/, '[知识库] # 六爻占卜基础 六爻以三枚铜钱成卦');
});

test('expands a long question above a chart', async () => {
  const page = await openSignedIn(PHONE);
  await openForm(page, '六爻', {
    moment: '2025-07-25T08:05',
    matter: '家中长辈近来身体如何，应往何处求医？'.repeat(9),
  });
  await button(page, START_BUTTON).click();
  const question = page.getByText(/^家中长辈/).last();
  // The collapsed height is the baseline for both checks below, so it must be taken before the
  // first click and at rest. The question has 162 characters, far more than fit on one line of a
  // phone.
  const { height } = await boxAtRest(question);
  await clickButton(page, '事项全文');
  await expect.poll(async () => (await question.boundingBox())!.height).toBeGreaterThan(2 * height);
  await clickButton(page, '事项全文');
  // The same button collapses the text again, to exactly the first height.
  await expect.poll(async () => (await question.boundingBox())!.height).toBe(height);
});

test('lists shensha, bodies and labels of a 七政四余 chart for users of a keyboard', async () => {
  const page = await openSignedIn(DESKTOP, undefined, {
    user_characters_list: [WOMAN],
    qzsy_xianshi_6: true,
  });
  await openForm(page, '七政四余', { moment: '2025-07-25T08:05' });
  await pickOwner(page, '王女士');
  await button(page, START_BUTTON).click();
  // Uses a key because these buttons are hidden from users of a mouse; pressing focuses the button
  // directly and needs no visible spot to click.
  await button(page, '子宫神煞').press('Enter');
  await expectPageText(page, '## 子宫 本命神煞 [关闭] 古籍原语，仅供参考。 帝旺 主极旺');
  await clickButton(page, '关闭');
  await button(page, '星耀参数').press('Enter');
  await expectPageText(
    page,
    '日 酉宫 15.08° 昴宿 3.98° 同经 炁 月 亥宫 12.24° 室宿 8.64° 化曜 天权 值难 同经 火 水 戌宫 24.61° 娄宿 8.71° 迟',
  );
  await clickButton(page, '关闭');
  await page.getByRole('tab', { name: '化曜' }).click();
  await open(
    page,
    '按化曜排列',
    '[✓按星曜排列] 比肩 水 劫财 炁 食神 计 伤官 罗 偏才 火 正财 孛 七杀 木 天官 金',
  );
  await clickButton(page, /^流年/);
  // The same button now leads to the 流年 list, where it showed the 本命 one before the switch.
  await button(page, '子宫神煞').press('Enter');
  await expectPageText(page, '## 子宫 流年神煞');
  await clickButton(page, '关闭');

  // Users of a mouse don't see these buttons, even if one is focused since another one was removed.
  await clickButton(page, '显示设置');
  await clickButton(page, '回归古宿');
  await page.setViewportSize(PHONE);
  await waitForFocus(button(page, '星耀参数'));
  // The clipping is set on the parent that holds the buttons, not on the focused button itself.
  const buttons = button(page, '星耀参数').locator('..');
  // An inset of 50% from every side leaves no visible area, while the buttons stay in the page for
  // the keyboard and screen readers.
  expect(await buttons.evaluate((box) => getComputedStyle(box).clipPath)).toBe('inset(50%)');
});

test('zooms a board by mouse, and moves it', async () => {
  const page = await openSignedIn(DESKTOP, undefined, { user_characters_list: [WOMAN] });
  await openForm(page, '紫微斗数', { moment: '2025-07-25T08:05' });
  await pickOwner(page, '王女士');
  await button(page, START_BUTTON).click();
  const palace = page.locator('[data-palace="0"]');
  // Puts the pointer at the middle of the palace; the wheel and the drag below both start from
  // there.
  await palace.hover();
  const before = await boxAtRest(palace);
  // The key must be held during the wheel event, as it is what makes the wheel zoom, and released
  // before the drag.
  await page.keyboard.down('Control');
  await page.mouse.wheel(0, -100);
  await page.keyboard.up('Control');
  await expect
    .poll(async () => (await palace.boundingBox())!.width)
    .toBeGreaterThan(1.2 * before.width);
  // Measured anew after the zoom has ended, since growth still under way would shift the palace
  // and look like a drag.
  const zoomed = await boxAtRest(palace);
  await page.mouse.down();
  // The pointer still rests at the middle of the unzoomed box, so this pulls it 40 pixels to the
  // right. Four steps send intermediate moves, as a hand would.
  await page.mouse.move(before.x + before.width / 2 + 40, before.y + before.height / 2, {
    steps: 4,
  });
  await page.mouse.up();
  // Asks for more than 20 of the 40 pixels, so the board needn't follow the pointer exactly.
  await expect.poll(async () => (await palace.boundingBox())!.x).toBeGreaterThan(zoomed.x + 20);
  // Letting go after a drag must not count as a click that selects the palace. A missing attribute
  // passes as well.
  expect(await palace.getByRole('button').getAttribute('aria-pressed')).not.toBe('true');
});

test('casts a chart for a new person by name, gender, birth and place, and keeps them in the library', async () => {
  const page = await openSignedIn(DESKTOP);
  await openForm(page, '四柱八字', { moment: '2025-07-25T08:05' });
  await page.getByLabel('命主姓名').fill('林黛玉');
  await clickButton(page, '女');
  await open(page, /^出生地点/, '## 选择省份 [北京市] [天津市]');
  await open(page, /^新疆/, '## 选择城市 (新疆维吾尔自治区) [乌鲁木齐市]');
  await open(page, '乌鲁木齐市', '## 选择区县 (乌鲁木齐市) [天山区]');
  await clickButton(page, '天山区');
  await page.getByRole('switch', { name: '真太阳时' }).check();
  await page.getByRole('switch', { name: '存入命库' }).check();
  await expectPageText(page, '• 姓名：林黛玉 • 性别：女 • 出生时间：2025-07-25 08:05');
  await button(page, START_BUTTON).click();
  // Solar time is 2:16:01 behind the clock's 08:05. Ürümqi lies about 32° west of the 120°
  // meridian of Chinese time, at 4 minutes a degree some 2:10, and the equation of time in late
  // July adds the rest.
  await expectPageText(page, '## 林黛玉 [隐] [胎命身] 2025年07月25日05:48:59（真太阳时） 女');
  await goBack(page, '不保存');
  // Only the name is replaced; birth, gender and place stay in the form, which leads to the
  // question answered by 沿用 below.
  await page.getByLabel('命主姓名').fill('史湘云'); // born at the same time and place
  await button(page, START_BUTTON).click();
  await clickButton(page, '沿用');
  await expectPageText(page, '## 史湘云 [隐] [胎命身] 2025年07月25日05:48:59（真太阳时） 女');
  await goBack(page, '不保存');
  // The first step back left the chart, this one leaves the form.
  await goBack(page);
  await openSection(page, '我的');
  await clickButton(page, '我的命库');
  // Both charts were left unsaved, so the entry comes from the switch 存入命库 and not from saving a
  // chart.
  await expectPageText(page, '林黛玉');
});

test('selects another day and hour of the calendar by the date picker, and closes the picker by pulling it down', async () => {
  const page = await openSignedIn(PHONE);
  await openForm(page, '八宅', { moment: '2025-07-25T08:05' });
  await button(page, START_BUTTON).click();
  await clickButton(page, '打开万年历');
  await clickButton(page, '选择日期时间');
  const turn = (wheel: string) =>
    page.getByRole('listbox', { name: wheel, exact: true }).press('ArrowDown');
  await turn('日');
  await turn('时');
  await open(page, '确定', '[✓26 丙申 初二]');
  await clickButton(page, '选择日期时间');
  // Turns the day on to 27 without confirming. The checks after the swipe expect 26 still, so
  // pulling the picker down must discard the change.
  await turn('日');
  const picker = page.getByRole('dialog').last();
  const { x, y, width } = await boxAtRest(picker);
  // Starts 10 pixels below the upper edge of the picker and pulls straight down by 240.
  await swipe(page, { x: x + width / 2, y: y + 10 }, { x: x + width / 2, y: y + 250 });
  await picker.waitFor({ state: 'detached' });
  await expectPageText(page, '[✓26 丙申 初二]');
  await expectPageText(page, '星期六 第30周 09:05');
});

test('changes the group of the library by a swipe', async () => {
  const people = [
    storedPerson('甲', '1990-05-03T08:00:00.000', { category: '家人' }),
    storedPerson('乙', '1990-05-03T08:00:00.000', { category: '朋友' }),
  ];
  const page = await openSignedIn(PHONE, undefined, { user_characters_list: people });
  await openSection(page, '我的');
  await clickButton(page, '我的命库');
  await boxAtRest(button(page, '添加人物')); // until the page has slid in
  // From x = 200, ending at 60 is a swipe to the left and selects the next group, where 甲 is
  // listed; ending at 340 is one to the right and returns to 全部.
  for (const [end, selected] of [
    [60, '[全部] [✓家人] [朋友] [同学] [同事] [客户] [其他] [甲]'],
    [340, '[✓全部] [家人]'],
  ] as const) {
    await swipe(page, { x: 200, y: 500 }, { x: end, y: 500 });
    await expectPageText(page, selected);
  }
});

test('adds a person with gender, birth and notes, who can be read again', async () => {
  const page = await openSignedIn(DESKTOP);
  // The birth typed below has a date but no time, so the picker keeps the time of the clock.
  // Fixing it makes 08:05 and the hour pillar 庚辰 predictable.
  await page.clock.setFixedTime(new Date('2025-07-25T08:05+08:00'));
  await openSection(page, '我的');
  await clickButton(page, '我的命库');
  await clickButton(page, '添加人物');
  await page.getByRole('textbox', { name: '姓名' }).fill('史湘云');
  await clickButton(page, '女');
  await clickButton(page, /^出生时间/);
  await page.keyboard.type('19900520');
  await clickButton(page, '确定');
  await page.getByRole('textbox', { name: '备注（选填）' }).fill('醉卧芍药');
  await expectPageText(page, '[保存人物信息] 还需填写：标签');
  await clickButton(page, /^分组标签/);
  await clickButton(page, '朋友');
  await clickButton(page, '确定');
  // Opens the fields again, picks something else in two of them, and cancels. The person shown at
  // the end must still have the earlier birth and the label 朋友, not 同学.
  for (const [field, choice] of [
    [/^出生时间/],
    [/^出生地点/, '北京市'],
    [/^分组标签/, '同学'],
  ] as const) {
    await clickButton(page, field);
    if (choice) await clickButton(page, choice);
    await clickButton(page, '取消');
  }
  await clickButton(page, '保存人物信息');
  await open(
    page,
    '史湘云',
    '## 史湘云 女 朋友 ## 详细信息 出生时间 1990年05月20日 08:05:00 八字 庚午 辛巳 乙酉 庚辰',
  );
  await expectPageText(page, '## 备注信息 醉卧芍药');
});

test('moves an image in the notes of a chart to another device', async () => {
  const page = await openNotesInNewWindow(PHONE);
  await noteEditor(page).click();
  await clickButton(page, '添加块');
  await chooseFiles(page, () => clickButton(page, '图片'), 'public/icons/app-192.png');
  await noteEditor(page).getByRole('img').waitFor();
  await clickButton(page, '保存笔记');
  await page.getByText('笔记已保存').waitFor();
  await clickButton(page, '返回'); // to the chart
  // Waits until the chart is back, so that the next step back leaves the chart and not the notes.
  await page.getByRole('tab', { name: '排盘', selected: true }).waitFor();
  await goBack(page);
  await clickButton(page, '更多');
  const file = await captureDownload(page, () => clickButton(page, /^导出记录/));

  const other = await openSignedIn(PHONE);
  await openSection(other, '我的');
  await clickButton(other, '学习记录');
  await clickButton(other, '更多');
  await chooseFiles(other, () => clickButton(other, /^导入记录/), file);
  await clickButton(other, /^合并模式/);
  await other.getByText('导入成功！').waitFor();
  await clickButton(other, '新居');
  await other.getByRole('tab', { name: '笔记' }).click();
  const image = noteEditor(other).getByRole('img');
  // An image whose data got lost would report a natural width of 0; 192 is the width of the chosen
  // icon.
  await expect.poll(() => image.evaluate((one: HTMLImageElement) => one.naturalWidth)).toBe(192);
});

test('still lists and exports all charts after importing malicious ones', async () => {
  const page = await openSignedIn(DESKTOP, undefined, {
    saved_gua_xiang_list: [storedChart('新居')],
  });
  await openSection(page, '我的');
  await clickButton(page, '学习记录');
  // These are JSON texts, not objects. They hold a method named like an inherited property, a
  // birth time whose toString can't be called, one letter with a million combining accents, and a
  // list nested 2000 deep with 150,001 numbers. The last is patched in as text.
  const records = [
    storedChart('键', { shuShuType: 'DaoJiaXiaoLiuRen', paiPanParams: { method: '__proto__' } }),
    storedChart('生辰', { shuShuType: 'SiZhuBaZi', paiPanParams: { birthTime: { toString: 1 } } }),
    storedChart('长', { qiGuaShiXiang: `a${'\u0301'.repeat(1_000_000)}` }),
    storedChart('深', { paiPanParams: { list: 0 } }).replace(
      '"list":0',
      `"list":${'['.repeat(2000)}${'1,'.repeat(150_000)}1${']'.repeat(2000)}`,
    ),
  ];
  // Placing the array in the template string joins its texts with commas, which makes them a valid
  // JSON list.
  await chooseFiles(page, () => clickButton(page, '导入记录'), {
    name: '记录.json',
    mimeType: 'application/json',
    buffer: Buffer.from(`{"records":[${records}]}`),
  });
  await clickButton(page, /^合并模式/);
  await page.getByText('新增: 3 条').waitFor(); // the last one could not be exported again
  // The chart stored beforehand must survive the import, and the export below must still yield a
  // file.
  await button(page, '新居').waitFor();
  await captureDownload(page, () => clickButton(page, '导出记录'));
});

test('casts a 七政四余 chart again for another birth date, and rejects widths that are no circle', async () => {
  const page = await openSignedIn(DESKTOP, undefined, { user_characters_list: [WOMAN] });
  await openForm(page, '七政四余', { moment: '2025-07-25T08:05' });
  await pickOwner(page, '王女士');
  await button(page, START_BUTTON).click();
  await clickButton(page, '选择出生日期');
  await page.getByRole('listbox', { name: '日', exact: true }).press('ArrowDown');
  // Only the day moves, from 20 to 21; the birth time 08:30 is kept.
  await open(page, '确定', '[✓本命 1990-05-21 08:30]');
  await clickButton(page, '显示设置');
  await open(page, '自定义盘', '固定命宫不生效于上升立命');
  // Narrows one of the twelve palaces from 30 to 20 degrees, so the sum falls from 360 to 350 and
  // the page says that the widths won't be used.
  await page.getByRole('spinbutton', { name: '子', exact: true }).fill('20');
  await page.keyboard.press('Tab');
  await expectPageText(page, '自定义宫度 350.00 各度须大于0，合计须为360.00，否则不用于排盘');
});

test('clears the owner of a question, and draws random numbers', async () => {
  const page = await openSignedIn(PHONE, undefined, { user_characters_list: [WOMAN] });
  await openForm(page, '大六壬', { moment: '2025-07-25T08:05' });
  await pickOwner(page, '王女士');
  // Without this wait, the count of 0 below could be met before the name had appeared at all.
  await page.getByText('王女士').first().waitFor();
  await clickButton(page, '清除卦主信息');
  await expect.poll(() => page.getByText('王女士').count()).toBe(0);
  await clickButton(page, '随机取数');
  // Accepts 1 to 12 without a leading zero, so an empty field, 0 or 13 fails.
  expect(await page.getByLabel('活时选择').inputValue()).toMatch(/^([1-9]|1[0-2])$/);
});
