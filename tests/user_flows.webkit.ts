import { mkdirSync, writeFileSync } from 'node:fs';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Application, startApplication } from '../scripts/test_kit/application';
import { CRASH, WebKitWindow } from './helpers/webkit_window';

let application: Application;
let page: WebKitWindow;

beforeAll(async () => {
  application = await startApplication();
});
beforeEach(async () => {
  page = await WebKitWindow.open();
});
afterEach(async ({ task }) => {
  if (
    task.result?.state === 'fail' &&
    !task.result.errors?.some(({ message }) => CRASH.test(message))
  ) {
    const screenshot = `screenshots/${task.id}.png`;
    mkdirSync('screenshots', { recursive: true });
    writeFileSync(screenshot, await page.screenshot());
    console.log(`Screenshot of the failure: ${screenshot}`);
  }
  await page.close();
});
afterAll(() => application.stop());

/** WebKit itself crashes occasionally. */
const RETRY_AFTER_CRASH = { retry: { count: 2, condition: CRASH } };

/** Each chart method with a text on its board, and the option to select in its form, if any. */
const METHODS: [method: string, board: string, option?: string][] = [
  ['奇门遁甲', '值符'],
  ['大六壬', '课名'],
  ['六爻', '世'],
  ['梅花易数', '互', '时间'],
  ['四柱八字', '藏干'],
  ['紫微斗数', '命宫'],
  ['七政四余', '化曜'],
  ['玄空飞星', '中宫'],
  ['小六壬', '天宫'],
  ['八宅', '生气'],
];

async function signInOnPhone() {
  const phone = `139${String(Date.now()).slice(-8)}`; // SMS codes are limited by number
  await page.resize({ width: 390, height: 844 });
  await page.goTo(application.url);
  await page.click('同意');
  await page.type('手机号', phone);
  await page.click(/^已阅读并同意/);
  await page.click('获取验证码');
  await page.waitForText(/^\d+秒后重试$/);
  await page.type('验证码', application.smsCode(phone));
  await page.click('立即登录');
  await page.waitForText('登录成功');
}

test('signs in and casts a chart by every method, on a phone', RETRY_AFTER_CRASH, async () => {
  await signInOnPhone();
  for (const [method, board, option] of METHODS) {
    await page.click('工具');
    await page.click(method);
    if (option) await page.click(option);
    await page.click(/^(开始分析|排盘)$/);
    // The board itself, not a page that mentions the word.
    await page.waitForText(new RegExp(`^${board}`));
    await page.click('返回');
    await page.click('不保存');
    await page.click('返回');
  }
});

test(
  'dragging a strip selects nothing, and a note and a post persist after a reload, on a desktop',
  RETRY_AFTER_CRASH,
  async () => {
    await signInOnPhone();
    await page.resize({ width: 1440, height: 900 });
    await page.goTo(application.url);
    await page.click('工具');
    await page.click('四柱八字');
    await page.type('命主姓名', '李明');
    await page.click(/^(开始分析|排盘)$/);
    await page.waitForText(/^大运/);
    await page.drag(/惊蛰/, -16);
    expect(await page.isSelected(/惊蛰/)).toBe(false);
    await page.click(/惊蛰/);
    expect(await page.isSelected(/惊蛰/)).toBe(true);
    await page.click('笔记');
    await page.type('正文', '日主偏弱');
    await page.click('保存卦象');
    await page.waitForText('八字保存成功');
    await page.goTo(application.url);
    await page.click('我的');
    await page.click('学习记录');
    await page.click('李明');
    await page.click('笔记');
    await page.waitForText('日主偏弱');
    await page.click('返回');

    await page.click('社区');
    await page.click('发帖');
    await page.type('标题', '一帖');
    await page.type('正文', '第一段');
    await page.click('发布');
    await page.waitForText('选择分类');
    await page.typeIntoFocused('x'); // must not be inserted into the text behind the dialog
    await page.click('卦例');
    await page.click('发布');
    await page.waitForText('发布成功');
    await page.goTo(application.url);
    await page.click('社区');
    await page.click(/^一帖/);
    await page.waitForText('第一段');
  },
);
