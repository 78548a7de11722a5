/*
 * Tests the community in a browser: feed, comments, notifications, folders, drafts, search and the
 * charts embedded in posts. Posts are mostly sent straight to the API with the token of the
 * signed-in user, and the pages are then checked for what they make of them. openWriterAndReader
 * supplies two users in two windows, so that what one does can be looked up in the other. Failures
 * and rare data are simulated by routes, which have to be in place before the request they answer
 * and removed before real answers are needed.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { storedChart } from '../scripts/test_kit/fixtures';
import type { PostBlock } from '../src/documents/blocks';
import { PostDocument } from '../src/documents/post_document';
import {
  application,
  boxAtRest,
  DESKTOP,
  goBack,
  openSignedIn,
  PHONE,
  readPreferences,
  testOnPhoneAndDesktop,
} from './helpers/harness';
import { swipe } from './helpers/native_input';
import { expectPageText } from './helpers/page_text';
import { RECORDING } from './helpers/recording';

/**
 * A string has to match the whole name, while a pattern sets its own limits. Pages beneath or in
 * motion can hold a button of the same name, so the last one is taken.
 */
const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' }).last();

/** Sends a text of the signed-in user to the API. The editor has its own tests. */
async function send(page: Page, path: string, title: string, text: string, ...others: PostBlock[]) {
  const document = new PostDocument('', title, [
    { id: '1', kind: 'paragraph', runs: [{ text }] },
    ...others,
  ]);
  const { access_token } = await readPreferences(page);
  const response = await page.request.post(`${application.url}/api/content${path}`, {
    headers: { Authorization: `Bearer ${access_token}` },
    data: document.toJson(),
  });
  return response.json();
}

/**
 * Publishing needs the id that the server gives to a draft, so the same content is sent twice:
 * first as a draft, then to the address with its id.
 */
async function publish(page: Page, title: string, text: string, ...others: PostBlock[]) {
  const { id } = await send(page, '/post/draft', title, text, ...others);
  await send(page, `/post/${id}/publish`, title, text, ...others);
}

/**
 * The profile is stored as JSON text inside the preferences and has to be parsed once more.
 */
const nicknameOf = async (page: Page): Promise<string> =>
  JSON.parse(String((await readPreferences(page)).user_profile)).nickname;

/**
 * Returns when the text stands among the comments, so that the next step can build on it.
 */
async function comment(page: Page, text: string) {
  await page.getByRole('textbox', { name: '评论' }).fill(text);
  await page.keyboard.press('Enter');
  await page.getByRole('region', { name: '评论' }).getByText(text).waitFor();
}

/**
 * Publishes a post, and opens it in the window of another user, who follows the author and saves
 * the post.
 */
async function openWriterAndReader(size: typeof PHONE, title: string, text: string) {
  const [writer, reader] = await Promise.all([openSignedIn(size), openSignedIn(size)]);
  const [author, fan] = await Promise.all([writer, reader].map(nicknameOf));
  await writer.clock.setFixedTime(Date.now()); // 刚刚 becomes 1分钟前 on a busy machine otherwise
  // Has to precede the reader's visit to the community, so that the feed loaded there contains the
  // post.
  await publish(writer, title, text);
  await button(reader, '社区').click();
  await button(reader, title).click();
  await button(reader, '关注').click();
  // The buttons change their names when they have taken effect. Waiting for that keeps the steps
  // apart.
  await button(reader, '已关注').waitFor();
  await button(reader, '收藏').click();
  await button(reader, '取消收藏').waitFor();
  return { writer, reader, author, fan };
}

testOnPhoneAndDesktop(
  'a reader follows, likes, saves and comments, and the author replies',
  async (size, form) => {
    const title = `${form} 八字的月令`;
    // This markup has to appear as plain text, which the search for the whole string confirms.
    const text = '<img src=x onerror="document.title=1"> 月令最要紧。';
    const { writer, reader, author, fan } = await openWriterAndReader(size, title, text);
    await reader.getByText(text).last().waitFor();
    await button(reader, '点赞').click();
    await button(reader, '取消点赞').waitFor();
    const field = reader.getByRole('textbox', { name: '评论' });
    // An unsent comment has to survive leaving the post and opening it again.
    await field.fill('请问');
    await goBack(reader); // before the comment is sent
    await button(reader, title).click();
    await expect.poll(() => field.inputValue()).toBe('请问');
    await button(reader, '已关注').waitFor();
    // Safari sends this when Enter ends a composition.
    await field.dispatchEvent('keydown', { key: 'Enter', keyCode: 229 });
    await comment(reader, '请问从哪里看起？');
    await expectPageText(
      reader,
      `## 评论 1 [写评论] [排序：热度] [${fan}] 刚刚 请问从哪里看起？ [回复] [点赞 0] [更多] 评论= [取消点赞] [取消收藏]`,
    );
    await button(reader, author).click();
    await expectPageText(reader, `${author} [未设置简介] 关注 0 粉丝 1 ### ${title}`);
    await button(reader, '更多').last().click();
    await button(reader, '举报该用户').click();
    await button(reader, '提交举报').waitFor();
    await goBack(reader);
    await goBack(reader);

    await button(writer, '社区').click();
    // The home page, which is still sliding out, has a button 消息, too.
    await button(writer, '历史观看').waitFor();
    // The answer has the HTTP status 200, and just the code in its body tells of the failure. The
    // page still has to offer a retry.
    await writer.route('**/notifications?*', (route) => route.fulfill({ json: { code: 500 } }));
    await button(writer, '消息').click();
    await button(writer, '重试').waitFor();
    await writer.unroute('**/notifications?*');
    await button(writer, '重试').click();
    for (const [kind, message] of [
      ['点赞', `收到新的点赞 ${fan}赞了您的帖子“${title}” 刚刚`],
      ['收藏', `帖子被收藏 ${fan}收藏了您的帖子“${title}” 刚刚`],
      ['关注', `新增粉丝 ${fan}关注了您 刚刚`],
    ]) {
      // On a phone, each kind of notification has to be opened first.
      if (form === 'phone') await button(writer, new RegExp(`^${kind}`)).click();
      await expectPageText(writer, `[${message}]`);
    }
    await button(writer, /^新增粉丝/).click(); // marks it as read
    await expect.poll(() => button(writer, /^新增粉丝/).count()).toBe(0);
    await button(writer, '全部已读').click();
    await expect.poll(() => button(writer, '全部已读').count()).toBe(0);
    await goBack(writer);
    await button(writer, title).click();
    await writer.getByText('请问从哪里看起？').waitFor();
    await button(writer, fan).click();
    await expectPageText(writer, '关注 1 粉丝 0');
    await goBack(writer);
    // The name contains the count of likes, so the change from 0 to 1 shows that the like was
    // registered.
    await button(writer, '点赞 0').click();
    await button(writer, '点赞 1').waitFor();
    await button(writer, '回复').click();
    // Both the text and the comment it replies to have to be there when the post is opened again.
    await writer.getByRole('textbox', { name: '评论' }).fill('先看');
    await goBack(writer);
    await button(writer, title).click();
    const reply = writer.getByPlaceholder(`回复 ${fan}...`);
    await reply.press('End');
    // In a field with text, Backspace deletes a character as usual: 先看 becomes 先. In an empty
    // field it gives up the reply, and the placeholder of a plain comment returns.
    await reply.press('Backspace');
    expect(await reply.inputValue()).toBe('先');
    await reply.fill('');
    await reply.press('Backspace');
    await writer.getByPlaceholder('说点什么...').waitFor();
    await button(writer, '回复').click();
    await comment(writer, '先看司令');
    // Replies count as well: one comment and one reply make 2.
    await writer.getByRole('heading', { name: '评论 2' }).waitFor();

    // Opening the post again loads the reply that the writer has sent in the meantime.
    await goBack(reader);
    await button(reader, title).click();
    // An article that encloses the reply would match this text, too. The last match is the
    // innermost one.
    const answer = reader.getByRole('article').filter({ hasText: '先看司令' }).last();
    await answer.getByRole('button', { name: '回复' }).click();
    await comment(reader, '明白了');
    await expectPageText(reader, `刚刚 回复 @${author}: 明白了 [回复]`);
    await button(writer, '回复').click();
    await comment(writer, '再看旺衰');
    const question = reader.getByRole('article').filter({ hasText: '请问从哪里看起？' }).last();
    await question.getByRole('button', { name: '更多' }).click();
    await button(reader, '删除评论').click();
    // The replies are 先看司令, 明白了 and 再看旺衰. The writer sent the third after the reader had opened
    // the post, so the question has to use a fresh count instead of the one on the page.
    await expectPageText(reader, '确定要删除这条评论和它的 3 条回复吗？');
    await button(reader, '取消').click();
    await answer.getByRole('button', { name: '更多' }).click();
    expect(await button(reader, '举报').getAttribute('aria-pressed')).toBeNull();
    await button(reader, '举报').click();
    await button(reader, '其他').click();
    await reader.getByRole('textbox', { name: '举报内容' }).fill('答非所问');
    await button(reader, '提交举报').click();
    await reader.getByText(/^没有发送/).waitFor();
  },
);

testOnPhoneAndDesktop(
  'lists the posts of followed users, and sorts saved ones into folders',
  async (size, form) => {
    const title = `${form} 月令与节气`;
    // Leaves the reader following the author, with the post in the default folder. The
    // expectations below start from there.
    const { reader, author } = await openWriterAndReader(size, title, '月令以节为界。');
    await goBack(reader);
    await reader.getByRole('tab', { name: '关注' }).click();
    await button(reader, title).waitFor();
    await reader.getByRole('button', { name: author, pressed: false }).click();
    await reader.getByRole('button', { name: author, pressed: true }).waitFor();
    await button(reader, title).waitFor();
    await button(reader, '我的').click();
    await button(reader, '我的收藏').click();
    await expectPageText(reader, '## 默认收藏夹 默认 1 篇收藏');
    await button(reader, '默认收藏夹').click();
    await expectPageText(reader, `${author} <赞> 0 没有更多内容了`);
    await button(reader, title).click();
    // Taken out in the post, the entry has to be gone from the folder beneath when the reader
    // returns.
    await button(reader, '取消收藏').click();
    await button(reader, '收藏').waitFor();
    await goBack(reader);
    await reader.getByText('这里啥也没有啊').waitFor();
    await goBack(reader);

    await button(reader, '新建收藏夹').click();
    await reader.getByRole('textbox', { name: '收藏夹名称' }).fill('月令');
    // Saving fails without a network. The form has to keep the name, as the second attempt doesn't
    // enter it again.
    await reader.context().setOffline(true);
    await button(reader, '保存').click();
    await reader.getByText(/^网络异常/).waitFor();
    await reader.context().setOffline(false);
    await button(reader, '保存').click();
    await button(reader, '月令').waitFor();
    await goBack(reader);
    await button(reader, '社区').click();
    await button(reader, title).click();
    // With the default folder alone, the post was saved at once. Now there are two, so the reader
    // is asked, with the default one ticked in advance.
    await button(reader, '收藏').click();
    await expectPageText(
      reader,
      '## 选择收藏夹 [关闭] [✓默认收藏夹 0 篇帖子] [月令 0 篇帖子] [新建] [确定]',
    );
    await button(reader, /^月令/).click();
    await button(reader, '确定').click();
    await button(reader, '取消收藏').waitFor();
    await goBack(reader);
    await button(reader, '我的').click();
    await button(reader, '我的收藏').click();
    // Choosing 月令 replaced the ticked folder: the post is in one of them, not in both.
    await expectPageText(reader, '## 默认收藏夹 默认 0 篇收藏 ## 月令 1 篇收藏');
    await button(reader, '删除 月令').click();
    await expectPageText(reader, '确定要删除「月令」和其中的 1 篇收藏吗？');
    await button(reader, '取消').click();
    await button(reader, /^月令/).click();
    await button(reader, title).click();
    await button(reader, '取消收藏').click();
    await button(reader, '收藏').waitFor();
    await goBack(reader);
    await goBack(reader);
    await expectPageText(reader, '## 默认收藏夹 默认 0 篇收藏 ## 月令 0 篇收藏');
    // Another device saves posts in the meantime.
    await reader.route(/favorite-folders$/, async (route) => {
      const response = await route.fetch();
      // Turns the counts of 0, which the page already shows, into 2. The question can name 2 just
      // by asking the server again before a deletion.
      const body = (await response.text()).replaceAll('"post_count":0', '"post_count":2');
      await route.fulfill({ response, body });
    });
    await button(reader, '删除 月令').click();
    await expectPageText(reader, '确定要删除「月令」和其中的 2 篇收藏吗？');
    await reader.unroute(/favorite-folders$/);
    await button(reader, '删除').click();
    await expect
      .poll(() => reader.getByRole('heading', { name: '月令', exact: true }).count())
      .toBe(0);
  },
);

test('reports a deleted post, and reloads a feed that failed to load when its section is reopened', async () => {
  const page = await openSignedIn(PHONE);
  await publish(page, '去留无意', '云卷云舒');
  await button(page, '社区').click();
  await button(page, '去留无意').click();
  // Viewing the post enters it into the history, from which it is opened again below.
  await page.getByText('云卷云舒').last().waitFor();
  await goBack(page);
  const notFound = { status: 404, json: { message: '内容不存在' } };
  await page.route(/\/content\/post\//, (route) => route.fulfill(notFound));
  await button(page, '历史观看').click();
  await page
    .getByRole('region', { name: '历史观看' })
    .getByRole('button', { name: '去留无意' })
    .click();
  await page.getByText('这篇帖子已经不在了').waitFor();
  // A retry can't bring back a deleted post, so none is offered, unlike after a failure of the
  // network.
  expect(await button(page, '重试').count()).toBe(0);

  await page.unrouteAll();
  // Aborted requests look like a lost connection. The reload drops what the app had in memory, so
  // that the feed has to be fetched and fails.
  await page.route(/\/content\/(posts|categories)\?/, (route) => route.abort());
  await page.reload();
  await button(page, '社区').click();
  await button(page, '重试').waitFor();
  await page.unrouteAll();
  // Leaving the section and returning has to load the feed without a press on 重试.
  await button(page, '工具').click();
  await button(page, '社区').click();
  await button(page, '去留无意').waitFor();
  await button(page, '调整标签顺序').waitFor();

  await boxAtRest(page.getByRole('tab', { name: '发现' })); // until the section has slid in
  // Registered before the swipe and awaited after it, since a quick request could otherwise pass
  // unnoticed.
  const refreshed = page.waitForRequest(/\/content\/posts\?/);
  await swipe(page, { x: 200, y: 300 }, { x: 200, y: 600 });
  await refreshed;
});

test('shows what is left of an untitled draft and of a post whose cover was deleted', async () => {
  const page = await openSignedIn(PHONE);
  await send(page, '/post/draft', '', '未完待续');
  const post = {
    id: 'a',
    title: '有图',
    summary: '云卷云舒',
    cover_url: '/files/deleted.png',
    author: { id: '1' },
  };
  await page.route(/\/content\/posts\?/, (route) => route.fulfill({ json: { items: [post] } }));
  await button(page, '社区').click();
  // The deleted cover must leave neither a picture nor a substitute text behind.
  await expectPageText(page, '### 有图 云卷云舒');
  await button(page, '发帖').click();
  await button(page, '草稿').click();
  await button(page, /^无标题/).click();
  await page.getByRole('textbox', { name: '正文' }).getByText('未完待续').waitFor();
  await button(page, '草稿').click();
  await expectPageText(page, '## 草稿箱 [关闭] 无标题 正在编辑'); // and can't be deleted
  expect(await button(page, '删除').count()).toBe(0);
});

test('asks before a full draft box loses its oldest draft', async () => {
  const page = await openSignedIn(DESKTOP);
  // Sent one after the other, so that 旧稿1 is certainly the oldest. With 30 drafts the box is full.
  for (let number = 1; number <= 30; number++) {
    await send(page, '/post/draft', `旧稿${number}`, '未完待续');
  }
  await button(page, '社区').click();
  await button(page, '发帖').click();
  await page.getByRole('textbox', { name: '标题' }).fill('新稿');
  await goBack(page);
  await button(page, '保存').click();
  await expectPageText(
    page,
    '## 草稿箱已满 草稿数量已达上限。删除最旧的草稿“旧稿1”，为这一篇腾出位置？',
  );
  await button(page, '删除').click();
  await page.getByText('草稿已保存').waitFor();
  await button(page, '发帖').click();
  await button(page, '草稿').click();
  // The space after the number matters: without it, 旧稿2 would also match 旧稿20 to 旧稿29, and 旧稿1
  // those from 10 to 19.
  await button(page, /^旧稿2 /).waitFor();
  expect(await button(page, /^旧稿1 /).count()).toBe(0);
});

test('opens a chart from its card, or the form of its method if the chart is not stored here', async () => {
  const page = await openSignedIn(DESKTOP, undefined, {
    saved_gua_xiang_list: [storedChart('新居')],
  });
  // Each row has a method, a parameter and what the page shows when the card is opened. The
  // parameter also serves as the id of the record, and just the last one, 新居, belongs to a stored
  // chart. For 小六壬 its beginning selects the school.
  const cards = [
    ['小六壬', '江氏+日时', '[道家] [✓江氏]'],
    ['小六壬', '道家+月日时', '[✓道家] [江氏]'],
    ['太乙神数', '', '[✓排盘] [笔记] ## 这里啥也没有啊'],
    ['小成图', '', '待开发，请关注后续版本'],
    ['八宅', '新居', '坐北朝南'],
  ].map(([shushu, param, shown], i) => ({
    card: { shushu, divinationParams: [param], recordId: param, title: `所问${i + 1}` },
    shown,
  }));
  const fields = { kind: 'divinationRecord', embedMode: 'reference' } as const;
  const runs = [
    { text: '要点', bold: true },
    { text: '出处', link: 'https://example.org/' },
  ];
  await publish(
    page,
    '四问',
    '请看',
    { id: 'source', kind: 'paragraph', runs },
    { id: 'section', kind: 'heading', level: 2, align: 'center', runs: [{ text: '四盘' }] },
    ...cards.map(({ card }) => ({ id: card.title, ...fields, ...card })),
  );
  await button(page, '社区').click();
  await button(page, '四问').click();
  await page.getByRole('link', { name: '出处' }).waitFor();
  const weight = page
    .getByText('要点', { exact: true })
    .evaluate((element) => getComputedStyle(element).fontWeight);
  // Computed weights are numbers; ordinary text has 400 and bold text usually 700.
  expect(Number(await weight)).toBeGreaterThan(500);
  const section = page.getByRole('heading', { name: '四盘', level: 2 });
  expect(await section.evaluate((element) => getComputedStyle(element).textAlign)).toBe('center');
  for (const { card, shown } of cards) {
    await button(page, new RegExp(card.title)).click();
    await expectPageText(page, shown);
    await goBack(page);
  }
});

test('shows the chart in a post by the rules of its author, not by those of the reader', async () => {
  // The reader's own setting differs from the rule that the chart was cast by. The card has no
  // record id but carries the whole chart, so it is drawn from that.
  const page = await openSignedIn(DESKTOP, undefined, { bazi_zishi_mode: 'early' });
  const paiPanParams = { name: '安', gender: '男', birthTime: '1990-05-01T23:30:00.000' };
  const resultData = JSON.parse(storedChart('夜半', { shuShuType: 'SiZhuBaZi', paiPanParams }));
  const card = { id: '2', kind: 'divinationRecord', embedMode: 'full', recordId: '' } as const;
  await publish(page, '子时生人', '请看', {
    ...card,
    title: '夜半',
    shushu: '四柱八字',
    divinationParams: [],
    resultData,
  });
  await button(page, '社区').click();
  await button(page, '子时生人').click();
  await button(page, /夜半/).click();
  const row = page.getByRole('row').filter({ has: page.getByRole('rowheader', { name: '天干' }) });
  // The last cell is the hour, the one before it the day.
  const day = row.getByRole('cell').nth(-2);
  // 1 May 1990 is a day of 丙. Born at 23:30, the person belongs to 2 May and thus to 丁 by the
  // author's rule; 丙 would mean that the reader's setting was applied.
  await expect.poll(() => day.textContent()).toBe('丁'); // of the next day
});

test('plays a recording that could not be loaded at first', async () => {
  const page = await openSignedIn(PHONE);
  // The route reads this variable at each request, so changing it later lets the same address
  // succeed.
  let status = 404;
  await page.route('**/files/talk.wav', (route) =>
    route.fulfill({ status, contentType: 'audio/wav', body: RECORDING }),
  );
  await publish(page, '听讲', '请听', {
    id: '2',
    kind: 'audio',
    url: '/files/talk.wav',
    duration: 65,
  });
  await button(page, '社区').click();
  await button(page, '听讲').click();
  // The 65 seconds come from the post, so the length is shown before the file could be loaded.
  await page.getByText('01:05').waitFor();
  await button(page, '播放').click();
  await page.getByText('无法播放这段音频').waitFor();
  status = 200;
  // The second press has to request the file again instead of holding on to the failure. The time
  // 00:01 then proves that it plays.
  await button(page, '播放').click();
  await page.getByText('00:01').first().waitFor();
});

test('publishes, finds and shows a paragraph as long as a book', async () => {
  const page = await openSignedIn(PHONE);
  // Makes about 60,000 characters in one paragraph. The final 完 occurs once, so finding it at the
  // end shows that nothing was cut off.
  await publish(page, '长篇', `${'Evaṃ me sutaṃ. 如是我闻。'.repeat(3000)}完`);
  await button(page, '社区').click();
  // The home page, which is still sliding out, has a button 搜索, too.
  await button(page, '长篇').waitFor();
  await button(page, '搜索').click();
  // Holds on to this very element, where a locator would also accept a replacement. Screen readers
  // announce changes within a live region that already exists, so it has to stay the same through
  // all searches.
  const announcement = await page
    .getByRole('region', { name: '搜索' })
    .locator('[aria-live]')
    .elementHandle();
  const search = async (text: string, result: string) => {
    await page.getByRole('searchbox').fill(text);
    await page.keyboard.press('Enter');
    await expect.poll(() => announcement!.textContent()).toBe(result);
  };
  await search('如是不闻', '暂无搜索结果');
  await search('如是我闻', '共找到 1 条相关结果');
  // The history lists earlier searches, even the one without a result.
  await button(page, '返回').click(); // to the history
  await button(page, '如是不闻').waitFor();
  await search('如是我闻', '共找到 1 条相关结果');
  await page.getByRole('region', { name: '搜索' }).getByText('没有更多内容了').waitFor();
  await button(page, '长篇').click();
  await page.getByText(/完$/).waitFor();
  expect(
    Object.keys(await readPreferences(page)).filter((key) => key.includes('post_history')),
  ).toEqual([]);
});

test('scrolls to a new comment far below comments with likes', async () => {
  const page = await openSignedIn(PHONE);
  await publish(page, '百家争鸣', '各抒己见');
  const reply = { id: 1, content: '所见略同', parent_cid: 1000 };
  // The server sends one of three replies to the first comment and none of two to the second. The
  // heading counts them all: 100 comments + 3 + 2 = 105. The first thread thus offers the
  // remaining 2 and the second one both of its 2.
  const items = [
    { id: 1000, content: '评论0', likes: 9, replies: 3, answers: [reply] },
    { id: 1001, content: '评论1', likes: 8, replies: 2 },
    ...Array.from({ length: 98 }, (_, i) => ({ id: 1002 + i, content: `评论${i + 2}`, likes: 1 })),
  ];
  await page.route(/\/comments\?/, (route) => route.fulfill({ json: { items } }));
  // Playwright asks the route added last first, so this one has to follow the general one to make
  // the replies to 1001 fail.
  await page.route(/parent_cid=1001/, (route) => route.fulfill({ status: 400, json: {} }));
  await button(page, '社区').click();
  await button(page, '百家争鸣').click();
  await page.getByRole('heading', { name: '评论 105' }).waitFor();
  for (const name of ['展开剩余 2 条回复', '查看 2 条回复']) await button(page, name).waitFor();
  await comment(page, '晚到的一句');
  // A new comment has no likes and stands below those that have some, so the page has to scroll a
  // long way. The text counts as in view if it lies wholly within the window.
  const isInView = () =>
    page.getByText('晚到的一句').evaluate((text) => {
      const { top, bottom } = text.getBoundingClientRect();
      return top > 0 && bottom < innerHeight;
    });
  await expect.poll(isInView).toBe(true);
});

test('shows a newly published post after the feed was scrolled down, even if scroll events arrive late', async () => {
  const page = await openSignedIn(PHONE);
  // Published one after the other, so that 旧帖20 is the newest and heads the feed.
  for (let i = 1; i <= 20; i++) await publish(page, `旧帖${i}`, '云卷云舒');
  await button(page, '社区').click();
  await button(page, '旧帖20').hover();
  await page.mouse.wheel(0, 1500);
  await button(page, '旧帖8').hover();
  // The listener runs first, in the capture phase at the window, and keeps the browser's own
  // scroll events from the app. So the app can't learn from them how far the feed is scrolled;
  // events sent by scripts still pass.
  await page.evaluate(() =>
    addEventListener('scroll', (event) => event.isTrusted && event.stopPropagation(), true),
  );
  await button(page, '发帖').click();
  await page.getByRole('textbox', { name: '标题' }).fill('新帖');
  await page.getByRole('textbox', { name: '正文' }).fill('去留无意');
  await button(page, '发布').click();
  // The first press on 发布 asks for a category, the second one publishes.
  await button(page, '卦例').click();
  await button(page, '发布').click();
  await page.getByText('发布成功').waitFor();
  const top = () => button(page, '新帖').evaluate((post) => post.getBoundingClientRect().top);
  // Had the feed kept its scroll position, the new post at its head would lie above the window,
  // with a negative top.
  await expect.poll(top).toBeGreaterThan(0);
  await page.getByRole('tab', { name: '卦例' }).click();
  // The pattern would match old posts as well, but they were published without this category, so
  // the new one stands alone.
  await expect.poll(() => button(page, /^[新旧]帖/).allTextContents()).toHaveLength(1);
});
