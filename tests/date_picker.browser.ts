/*
 * Drives the date picker in a browser by touch, by keyboard and by typed or pasted text, and
 * checks the moment that the form shows afterwards. A test signs in on its own page and opens a
 * picker or a chart form; small helpers then find a wheel, read its selected row or drag it. Steps
 * build on each other: the button that shows the confirmed moment is also the one that reopens the
 * picker for the next round.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openForm, saveAndReopen } from './helpers/chart_form';
import {
  boxAtRest,
  clickButton,
  DESKTOP,
  openSignedIn,
  PHONE,
  testOnPhoneAndDesktop,
  waitForFocus,
} from './helpers/harness';
import { swipe, touch } from './helpers/native_input';
import { expectPageText } from './helpers/page_text';

/**
 * The exact match matters because the pillars have wheels named 年干 and 年支, which a search for 年 as
 * part of a name would also find.
 */
const wheel = (page: Page, name: string) => page.getByRole('listbox', { name, exact: true });
const selected = (page: Page, name: string) =>
  wheel(page, name).locator('[aria-selected=true]').textContent();

/** Opens the date picker for the birth time of a new person. */
async function openPicker(size: typeof PHONE) {
  const page = await openSignedIn(size);
  await clickButton(page, '我的');
  await clickButton(page, '我的命库');
  await clickButton(page, '添加人物');
  await clickButton(page, /^出生时间/);
  return page;
}

/** Drags a wheel by a number of rows by touch, with a pause before the release. */
async function drag(page: Page, name: string, rows: number) {
  // A row counts as 44 pixels. Positive rows move the finger up, towards later rows: 2 rows are 88
  // pixels in 8 moves of 11.
  const box = await boxAtRest(wheel(page, name));
  const x = box.x + box.width / 2;
  const y = box.y + box.height / 2;
  await touch(page, 'touchStart', { x, y });
  for (let step = 1; step <= 8; step++) {
    await touch(page, 'touchMove', { x, y: y - (rows * 44 * step) / 8 });
  }
  // Holding still takes the speed out of the gesture; otherwise the wheel could roll on past the
  // intended row.
  await page.waitForTimeout(200);
  await touch(page, 'touchEnd');
}

async function typeDate(page: Page, digits: string) {
  await page.getByPlaceholder(/年月日时分秒/).fill(digits);
  await clickButton(page, '跳转');
}

test('picks a day of a leap month and a moment by its pillars by touch, and accepts a typed date', async () => {
  const page = await openPicker(PHONE);
  await typeDate(page, '20250230');
  await page.getByText('2025年2月没有30日，已改为28日').waitFor();
  await typeDate(page, '20250625080500');
  await page.getByText('已跳转到指定时间').waitFor();
  // 2025-06-25 is the first day of the sixth lunar month. The leap month follows it, so one row
  // further keeps day 1 and gives 2025-07-25.
  await clickButton(page, '阴历');
  await expect.poll(() => selected(page, '月')).toBe('六');
  const row = wheel(page, '月').locator('[aria-selected=true]');
  await expect.poll(() => row.evaluate((text) => getComputedStyle(text).opacity)).toBe('1');
  await drag(page, '月', 1);
  await expect.poll(() => selected(page, '月')).toBe('闰六');
  await clickButton(page, '确定');

  await clickButton(page, /2025-07-25 08:05:00/);
  await typeDate(page, '202402100800'); // 甲辰 丙寅 甲辰 戊辰
  await clickButton(page, '干支');
  // Both stems have to move. From 甲辰 to 丙辰 is 12 days, which gives 2024-02-22, and on a 丙 day the
  // 辰 hour is 壬辰, four stems after 戊辰.
  await drag(page, '日干', 2);
  await drag(page, '时干', 4);
  await clickButton(page, '确定');
  await page.getByRole('button', { name: /2024-02-22 08:00:00/ }).waitFor(); // 丙辰 壬辰

  await clickButton(page, /2024-02-22 08:00:00/);
  const typed = page.getByPlaceholder(/年月日时分秒/);
  await typed.fill('1958年13月4日');
  // 确定 also judges the text in the field, without 跳转 before it. Month 13 is refused, whereas the
  // year 195 is possible and leads to a question.
  await clickButton(page, '确定');
  await page.getByText('日期格式错误').waitFor();
  await typed.fill('195年3月4日'); // a digit is missing
  await clickButton(page, '确定');
  await page.getByText('年份是公元195年吗？').waitFor();
  await clickButton(page, '修改');
  await typed.fill('1958-03-04 06:20:00');
  await wheel(page, '分').hover({ trial: true }); // waits until the dialog has gone
  const { x, y } = await boxAtRest(wheel(page, '分'));
  // Over a single row, but fast.
  await swipe(page, { x: x + 20, y: y + 120 }, { x: x + 20, y: y + 60 });
  // The typed minute was 20. The finger covers 60 pixels, less than two rows, so it is the speed
  // that carries the wheel to 28.
  await expect.poll(() => selected(page, '分')).toBe('28');
  await clickButton(page, '确定');
  await page.getByRole('button', { name: /1958-03-04 06:28:00/ }).waitFor();
});

test('enters a birth by keyboard from the year on, and rejects a day that the month does not have', async () => {
  const page = await openPicker(DESKTOP);
  // Leaves each wheel with Tab, so the numbers must come in the order year, month, day, hour,
  // minute, second.
  const type = async (numbers: string) => {
    for (const number of numbers.split(' ')) {
      await page.keyboard.type(number, { delay: 200 });
      await page.keyboard.press('Tab');
    }
  };
  // Keys go to whatever has the focus, so digits typed earlier could be lost.
  await waitForFocus(wheel(page, '年'));
  await type('2024 2 29 8 5 0');
  await wheel(page, '年').click();
  await type('2028 2'); // also a leap year, unlike the years in between
  await page.keyboard.type('30');
  await page.getByRole('status').getByText('没有30日，仍为29日').waitFor();
  await page.waitForTimeout(1000); // while the user reads it
  // After the pause, 28 is a new number and doesn't continue the 30. There is no hour 24, so the
  // hour is still 08 at the end.
  await type('28 24');
  await page.keyboard.press('Enter');
  await clickButton(page, /2028-02-28 08:05:00/);
  // Without Tab the picker has to move on by itself. 19 and 85 join into one year across the
  // pause, while 7 and 9 can't begin a longer month or day.
  for (const part of ['19', '85', '7', '9', '08']) {
    await page.keyboard.type(part, { delay: 50 });
    await page.waitForTimeout(1000); // while the user asks for the next part
  }
  await page.keyboard.press('Backspace'); // the 8 was wrong
  await page.keyboard.type('110', { delay: 50 });
  await page.keyboard.press('Backspace');
  await type('7 30'); // Tab leads from the last wheel to 确定
  await page.keyboard.press('Enter');
  await clickButton(page, /1985-07-09 11:07:30/);
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate(() => navigator.clipboard.writeText('李四，1990年5月3日早上8点15分'));
  // The pasted text has to replace these digits. It names no seconds, so they become 00 instead of
  // staying at 30.
  await page.keyboard.type('19'); // an incomplete year, before the user decides to paste
  await page.keyboard.press('Control+v');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: /1990-05-03 08:15:00/ }).waitFor();
});

test('picks a moment by its pillars by keyboard, and rejects pillars without a matching moment', async () => {
  const page = await openPicker(DESKTOP);
  // The number is a position counted from 1, not a label: 5 is 辰 and 11 is 戌.
  const setWheel = async (name: string, position: number) => {
    await wheel(page, name).focus();
    await page.keyboard.type(String(position));
  };
  await clickButton(page, '历法：阳历');
  await clickButton(page, '历法：阴历');
  // 甲辰 甲寅 甲辰 甲戌.
  const pillars = { 年干: 1, 年支: 5, 月干: 1, 月支: 3, 日干: 1, 日支: 5, 时干: 1, 时支: 11 };
  // In a 甲 year the 寅 month is 丙寅, so 甲寅 matches no moment. Two steps down from 甲 to 丙 make the
  // pillars valid.
  for (const [name, position] of Object.entries(pillars)) await setWheel(name, position);
  await clickButton(page, '确定');
  await page.getByRole('status').getByText('该八字组合无效或无对应时间').waitFor();
  await wheel(page, '月干').focus();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await clickButton(page, '确定');
  await page.getByRole('button', { name: /2024-02-10 20:00:00/ }).waitFor();
});

testOnPhoneAndDesktop(
  'chart forms open the calendar that is chosen in the settings',
  async (size) => {
    const page = await openSignedIn(size, undefined, { wannianli_default_calendar_mode: 1 });
    await openForm(page, '玄空飞星', { moment: '2025-07-25T08:05' });
    await clickButton(page, /2025-07-25 08:05/);
    await expect.poll(() => selected(page, '月')).toBe('闰六');
  },
);

test('asks for confirmation before casting a chart for an incomplete or wrong year', async () => {
  const page = await openSignedIn(DESKTOP);
  await openForm(page, '八宅', { moment: '2025-06-21T11:30' });
  const year = page.getByRole('textbox', { name: '年份' });
  // 198 lacks a digit and 2985 is far in the future, but both are possible numbers for a year, so
  // the form asks instead of refusing.
  for (const typed of ['198', '2985']) {
    await year.fill(typed);
    await clickButton(page, '开始分析');
    await page.getByText(`年份是公元${typed}年吗？`).waitFor();
    await clickButton(page, '修改');
  }
  await year.fill('');
  await page.getByText('年份：2025').waitFor();
  await year.fill('1985');
  await clickButton(page, '开始分析');
  await page.getByText('坐北朝南 · 男 · 1985年').waitFor();
});

test('a chart in current true solar time uses the solar term of that instant, even after reopening', async () => {
  const page = await openSignedIn(PHONE);
  // 夏至 was at 10:42.
  await openForm(page, '奇门遁甲', { moment: '2025-06-21T11:30', matter: '出行' });
  await clickButton(page, /^选择时间/);
  await page.evaluate(() => {
    const { query } = navigator.permissions;
    // Denies a single query and restores the real function first, so that the second attempt meets
    // the permission granted below.
    navigator.permissions.query = async () => {
      navigator.permissions.query = query;
      return { state: 'denied' } as PermissionStatus;
    };
  });
  await clickButton(page, '获取当前真太阳时');
  await expectPageText(page, '## 需要位置权限 请在系统设置中授予位置权限 [知道了]');
  await clickButton(page, '知道了');
  await page.context().grantPermissions(['geolocation']);
  // 87.6° lies 32.4° west of the 120° meridian of Beijing time. At 4 minutes a degree, 11:30
  // becomes about 09:20. That reads earlier than 10:42 although the instant is later, so comparing
  // the solar reading with the time of the term would pick the term before 夏至.
  await page.context().setGeolocation({ latitude: 43.8, longitude: 87.6 });
  await clickButton(page, '获取当前真太阳时');
  await expect.poll(() => selected(page, '时')).toBe('09');
  await drag(page, '分', 1);
  await clickButton(page, '确定');
  await page.getByRole('button', { name: /真太阳时\s*2025-06-21 09:/ }).waitFor();
  await clickButton(page, '开始分析');
  await page.getByText('阴遁六局 夏至下元').waitFor();
  await saveAndReopen(page, '出行');
  await page.getByText('阴遁六局 夏至下元').waitFor();
});
