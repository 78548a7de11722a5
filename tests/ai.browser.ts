import type { ServerResponse } from 'node:http';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { storedChart } from '../scripts/test_kit/fixtures';
import { answerEvent, sendAnswer, startStream } from '../server/chat/mock_chat';
import {
  application,
  button,
  DESKTOP,
  goBack,
  inFirefox,
  openSignedIn,
  PHONE,
  storePreferences,
  waitForFocus,
} from './helpers/harness';
import { expectPageText } from './helpers/page_text';

const BIRTH = {
  name: '安',
  gender: '男',
  birthTime: '1990-05-01T08:30:00.000',
  latitude: 39.9,
  longitude: 116.4,
};

/** A chart for each method, and parts of its description for the consultant that its page shows. */
const CHARTS: [string, object, RegExp][] = [
  ['SiZhuBaZi', BIRTH, /(?<=年\[|月\[|日\[|时\[)[甲-癸]/g],
  ['ZiWeiDouShu', BIRTH, /(?<=- (?:命宫|官禄|财帛)：)[^、（\n]+/g],
  ['QiZhengSiYu', BIRTH, /(?<= {2}- )\S\S(?=（\d+年)/g],
  [
    'XuanKongFeiXing',
    { sanYuanJiuYun: 8, shanXiang: '子山午向', paipanType: '下卦' },
    /(?<=- 山向：)\S+/g,
  ],
  [
    'MeiHuaYiShu',
    { mainGua: [1, 0, 1, 1, 0, 0], dongYaoPosition: 1, qiGuaMethod: '指定起卦' },
    /(?<=卦：)[^（\n]+/g,
  ],
  [
    'LiuYao',
    { mainGua: [0, 1, 1, 1, 0, 1], dongYao: [2], qiGuaMethod: '指定起卦' },
    /(?<=[主变]卦：)[^（\n]+/g,
  ],
  ['QiMenDunJia', {}, /(?<=宫 )\S+/g],
  ['DaLiuRen', {}, /(?<=- 课名：)\S+/g],
  ['JiangShiXiaoLiuRen', { method: 'time', timeType: '日时' }, /(?<=五星=)[^；]+/g],
  ['DaoJiaXiaoLiuRen', { method: 'time', timeType: '月日时' }, /(?<=[天地人]=)[^(]+/g],
  ['BaZhai', { orientation: '坐北朝南', gender: '男', year: 1990 }, /(?<=：)\S\S(?=（[吉凶]）)/g],
];

const record = (shuShuType: string, paiPanParams: object) =>
  storedChart(`问${shuShuType}`, {
    shuShuType,
    paiPanParams,
    qiGuaTime: '2024-03-05T09:07:00.000',
  });

const question = (page: Page) => page.getByRole('textbox', { name: '问题' });
const answers = (page: Page) => page.getByRole('article', { name: 'AI 助手' });
/** Excludes the requests of the home page for the word of the day, which are not streamed. */
const questions = () => application.chat.questions.filter(({ stream }) => stream);
const lastQuestion = () => questions().at(-1)!;

async function ask(page: Page, text: string) {
  await question(page).fill(text);
  await button(page, '发送').click();
}

/** Opens a stored chart from the list of records, and then the consultant. */
async function openConsultant(page: Page, code: string) {
  await button(page, `问${code}`).click();
  await button(page, '向 AI 助手提问').click();
  await question(page).waitFor();
}

async function openRecords(page: Page, charts = CHARTS) {
  await storePreferences(page, {
    saved_gua_xiang_list: charts.map(([code, params]) => record(code, params)),
  });
  await page.reload();
  await page.getByRole('navigation').getByText('我的', { exact: true }).click();
  await page.getByText('学习记录').click();
}

let pendingResponse: ServerResponse;

/** Makes the chat service start an answer and wait. The rest is written to `pendingResponse`. */
function beginAnswer(words: string) {
  application.chat.answer = (request, response) => {
    if (!request.stream) return sendAnswer(request, response, ['好']);
    pendingResponse = response;
    startStream(pendingResponse);
    if (words) pendingResponse.write(answerEvent(words));
  };
}

const answerImmediately = (words: string) => {
  application.chat.answer = (request, response) => sendAnswer(request, response, [words]);
};

test('sends the consultant the chart of every method as its page shows it', async () => {
  const page = await openSignedIn(DESKTOP);
  await openRecords(page);
  for (const [code, , shown] of CHARTS) {
    await button(page, `问${code}`).click();
    const chart = page
      .locator('section[aria-label]')
      .filter({ has: button(page, '向 AI 助手提问') });
    await expect.poll(async () => (await chart.textContent())?.length).toBeGreaterThan(100);
    await button(page, '向 AI 助手提问').click();
    answerImmediately(`答${code}`);
    await ask(page, '吉凶如何？');
    await answers(page).getByText(`答${code}`).waitFor();
    const [, message] = lastQuestion().messages;
    expect(message.content).toMatch(/\n【问题】\n吉凶如何？$/);
    await goBack(page);
    const chartText = (await chart.textContent())!.replace(/\s/g, '');
    const parts = message.content.match(shown) ?? [];
    expect.soft(parts, code).not.toEqual([]);
    expect
      .soft(
        parts.filter((part) => !chartText.includes(part)),
        code,
      )
      .toEqual([]);
    await goBack(page);
    await chart.waitFor({ state: 'detached' });
  }
});

test('streams an answer that can be stopped, and continues the conversation, even later', async () => {
  const page = await openSignedIn(PHONE);
  await openRecords(page, CHARTS.slice(-1));
  await openConsultant(page, 'BaZhai');
  beginAnswer('宜静');
  await ask(page, '可以搬家吗？');
  await answers(page).getByText('宜静', { exact: true }).waitFor();
  pendingResponse.write(answerEvent('不宜动'));
  await answers(page).getByText('宜静不宜动', { exact: true }).waitFor();
  // Screen readers get it once it is complete.
  expect(await answers(page).ariaSnapshot()).not.toContain('宜');
  const stopped = lastQuestion();
  await button(page, '停止回答').click();
  await page.getByText('已停止回答').waitFor();
  await expect.poll(() => answers(page).ariaSnapshot()).toContain('宜静不宜动');
  await expect.poll(() => stopped.wasAborted).toBe(true);

  await question(page).fill('何时');
  await goBack(page);
  await button(page, '向 AI 助手提问').click();
  answerImmediately('静养。');
  await button(page, '生活解惑').click();
  await answers(page).getByText('静养。').waitFor();
  expect(await question(page).inputValue()).toBe('何时');
  await goBack(page);
  await button(page, '向 AI 助手提问').click();
  await expect.poll(() => question(page).inputValue()).toBe('何时'); // read from the storage
  await button(page, '取消附加').click();
  answerImmediately('秋后。');
  await button(page, '聊天记录').click();
  await expectPageText(page, '## 聊天记录 [关闭] 对话只保留到应用关闭为止，重要内容请复制保存 [');
  await page.getByRole('dialog').getByText('可以搬家吗？').click();
  await page.getByText('已切换到: 可以搬家吗？').waitFor();
  await ask(page, '何时可以？');
  await answers(page).getByText('秋后。').waitFor();
  const { messages } = lastQuestion();
  expect(messages.map(({ role }) => role)).toEqual(['system', 'user', 'assistant', 'user']);
  expect(messages[1].content).toMatch(/【术数】八宅.*可以搬家吗？$/s);
  expect(messages.slice(2).map(({ content }) => content)).toEqual(['宜静不宜动', '何时可以？']);

  await button(page, '聊天记录').click();
  await button(page, '删除「可以搬家吗？」').click();
  await expectPageText(
    page,
    '确定要删除当前对话「可以搬家吗？」吗？删除后将无法恢复，并且会自动开始新对话。 [取消] [删除]',
  );
  await button(page, '取消').click();
  await button(page, '删除「可以搬家吗？」').click();
  await page.getByRole('dialog').last().getByRole('button', { name: '删除' }).click();
  await page.getByText('对话已删除，开始新对话').waitFor();
  await page.getByText('学习传统文化，探索知识奥秘').waitFor();

  await button(page, '选择记录').click();
  await button(page, '问BaZhai').last().click();
  await button(page, '确认选择').click();
  await button(page, '发送').click();
  await answers(page).getByText('秋后。').waitFor();
  expect(lastQuestion().messages.at(-1)!.content).toContain('【术数】八宅');
  await ask(page, '还有呢？');
  // The chart is sent once.
  await expect.poll(() => lastQuestion().messages.at(-1)!.content).toBe('还有呢？');
  // The next one appears after a pause.
  expect(await page.locator('time + article').count()).toBe(1);
  answerImmediately(Array.from({ length: 40 }, (_, i) => `第${i + 1}条`).join('\n\n'));
  await ask(page, '一条条说');
  const isInView = (element: Element) => element.getBoundingClientRect().bottom < innerHeight;
  await expect.poll(() => answers(page).getByText('第40条').evaluate(isInView)).toBe(true);
});

test('keeps an interrupted answer until a complete one replaces it, and runs no code from answers', async () => {
  const page = await openSignedIn(DESKTOP);
  await openRecords(page, CHARTS.slice(-1));
  await openConsultant(page, 'BaZhai');
  beginAnswer('先看宅');
  // Firefox doesn't seem to have a keyboard here.
  if (!inFirefox) await waitForFocus(question(page));
  await question(page).fill('先看什么？');
  await page.keyboard.press('Enter');
  await answers(page).getByText('先看宅').waitFor();
  pendingResponse.write(Buffer.from('data: 宅').subarray(0, -1));
  pendingResponse.destroy();
  await page.getByText('AI 服务出错，请稍后再试').waitFor();
  await answers(page).getByText('先看宅').waitFor();

  answerImmediately(
    '**结论：**宜静 <img src=x onerror="window.hurt = 1"> [看](javascript:hurt=1)\n\n| 宅 | 命 |\n|---|---|\n| 坎 | 离 |\n\n### 建议\n\n1. 先静养\n2. 后搬家\n\n---\n\n#### 算式\n\n```\n1 < 2\n```\n\n- 完',
  );
  await button(page, '重试').click();
  await answers(page).getByRole('cell', { name: '坎' }).waitFor();
  expect(await answers(page).count()).toBe(1);
  expect(await answers(page).locator('strong').textContent()).toBe('结论：');
  expect(await answers(page).getByRole('heading', { level: 3 }).allTextContents()).toEqual([
    '建议',
  ]);
  expect(await answers(page).locator('ol > li').allTextContents()).toEqual(['先静养', '后搬家']);
  expect(await answers(page).locator('hr ~ *').allTextContents()).toEqual(['算式', '1 < 2', '完']);
  expect(await answers(page).locator('img, a').count()).toBe(0);
  expect(lastQuestion().messages.at(-1)!.content).toMatch(/\n先看什么？$/);
  // As over plain HTTP.
  await page.evaluate(() => Object.defineProperty(navigator, 'clipboard', { value: undefined }));
  await page.getByRole('article', { name: '我' }).getByRole('button', { name: '复制' }).click();
  await page.getByText('消息已复制').waitFor();
  if (!inFirefox) {
    await question(page).focus();
    await page.keyboard.press('Control+v');
    expect(await question(page).inputValue()).toBe('先看什么？');
  }

  application.chat.answer = (_question, response) => response.writeHead(401).end();
  await ask(page, '还有呢？');
  await page.getByText('AI 助手暂时无法使用，请稍后再试').waitFor();

  application.chat.answer = (_question, response) =>
    response.writeHead(400).end('maximum context length');
  if (!inFirefox) await waitForFocus(question(page));
  await ask(page, '那么何时搬？');
  await page.getByText('对话太长，请开始新对话').waitFor();
  await page.getByRole('log').getByRole('button', { name: '开始新对话' }).click();
  expect(await question(page).inputValue()).toBe('那么何时搬？');
  await button(page, '取消附加').waitFor(); // the chart is still attached
});

test('retries a question that failed in the background once, and aborts it when the page is left', async () => {
  const page = await openSignedIn(PHONE);
  await openRecords(page, CHARTS.slice(-1));
  await openConsultant(page, 'BaZhai');
  const setVisible = (visible: boolean) =>
    page.evaluate((hidden) => {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, !visible);
  beginAnswer('');
  await ask(page, '可以搬家吗？');
  await page.getByText('AI正在思考...').waitFor();
  await expect.poll(() => lastQuestion().messages.at(-1)!.content).toMatch(/\n可以搬家吗？$/);
  await setVisible(false);
  pendingResponse.destroy();
  await button(page, '重试').waitFor();
  const before = questions().length;
  await setVisible(true);
  await expect.poll(() => questions().length).toBe(before + 1);
  await page.getByText('AI正在思考...').waitFor();
  await setVisible(false);
  await setVisible(true);
  pendingResponse.destroy(); // the connection was lost meanwhile, but the window notices only now
  await expect.poll(() => questions().length).toBe(before + 2);
  await goBack(page);
  await expect.poll(() => lastQuestion().wasAborted).toBe(true);
});
