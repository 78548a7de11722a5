import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { PostDocument } from '../src/documents/post_document';
import { application, goBack, openSignedIn, PHONE, readPreferences, testOnPhoneAndDesktop } from './harness';
import { touch } from './native_input';
import { expectPageText } from './page_text';

const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' }).last();

/** Sends a text of the signed-in user to the API. The editor has its own tests. */
async function send(page: Page, path: string, title: string, text: string) {
  const document = new PostDocument('', title, [{ id: '1', kind: 'paragraph', runs: [{ text }] }]);
  const { access_token } = await readPreferences(page);
  const response = await page.request.post(`${application.url}/api/content${path}`, {
    headers: { Authorization: `Bearer ${access_token}` },
    data: document.toJson(),
  });
  return response.json();
}

async function publish(page: Page, title: string, text: string) {
  const { id } = await send(page, '/post/draft', title, text);
  await send(page, `/post/${id}/publish`, title, text);
}

const nicknameOf = async (page: Page): Promise<string> =>
  JSON.parse(String((await readPreferences(page)).user_profile)).nickname;

async function comment(page: Page, text: string) {
  await page.getByRole('textbox', { name: '评论' }).fill(text);
  await page.keyboard.press('Enter');
  await page.getByRole('region', { name: '评论' }).getByText(text).waitFor();
}

testOnPhoneAndDesktop('a reader follows, likes, saves and comments, and the author replies', async (size, form) => {
  const [writer, reader] = await Promise.all([openSignedIn(size), openSignedIn(size)]);
  const title = `${form} 八字的月令`;
  const [author, fan] = await Promise.all([writer, reader].map(nicknameOf));
  await writer.clock.setFixedTime(Date.now()); // 刚刚 becomes 1分钟前 on a busy machine otherwise
  await publish(writer, title, '<img src=x onerror="document.title=1"> 月令最要紧。');

  await button(reader, '社区').click();
  await button(reader, title).click();
  await reader.getByText('<img src=x onerror="document.title=1"> 月令最要紧。').last().waitFor();
  await button(reader, '关注').click();
  await button(reader, '已关注').waitFor();
  await button(reader, '点赞').click();
  await button(reader, '取消点赞').waitFor();
  await button(reader, '收藏').click();
  await button(reader, '取消收藏').waitFor();
  const field = reader.getByRole('textbox', { name: '评论' });
  await field.fill('请问');
  await goBack(reader); // before the comment is sent
  await button(reader, title).click();
  await expect.poll(() => field.inputValue()).toBe('请问');
  await button(reader, '已关注').waitFor();
  await field.dispatchEvent('keydown', { key: 'Enter', keyCode: 229 }); // Safari sends this when Enter ends a composition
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
  await button(writer, '历史观看').waitFor(); // the home page, which is still sliding out, has a button 消息, too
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
    if (form === 'phone') await button(writer, new RegExp(`^${kind}`)).click();
    await expectPageText(writer, `[${message}]`);
  }
  await button(writer, '全部已读').click();
  await expect.poll(() => button(writer, '全部已读').count()).toBe(0);
  await goBack(writer);
  await button(writer, title).click();
  await writer.getByText('请问从哪里看起？').waitFor();
  await button(writer, '点赞 0').click();
  await button(writer, '点赞 1').waitFor();
  await button(writer, '回复').click();
  await writer.getByRole('textbox', { name: '评论' }).fill('先看');
  await goBack(writer);
  await button(writer, title).click();
  const reply = writer.getByPlaceholder(`回复 ${fan}...`);
  await reply.fill('');
  await reply.press('Backspace');
  await writer.getByPlaceholder('说点什么...').waitFor();
  await button(writer, '回复').click();
  await comment(writer, '先看司令');
  await writer.getByRole('heading', { name: '评论 2' }).waitFor();

  await goBack(reader);
  await button(reader, title).click();
  await reader.getByText('先看司令').waitFor();
  await reader
    .getByRole('article')
    .filter({ hasText: '先看司令' })
    .last()
    .getByRole('button', { name: '更多' })
    .click();
  expect(await button(reader, '举报').getAttribute('aria-pressed')).toBeNull();
  await button(reader, '举报').click();
  await button(reader, '其他').click();
  await reader.getByRole('textbox', { name: '举报内容' }).fill('答非所问');
  await button(reader, '提交举报').click();
  await reader.getByText(/^没有发送/).waitFor();
  await goBack(reader);
  await goBack(reader);

  await reader.getByRole('tab', { name: '关注' }).click();
  await button(reader, title).waitFor();
  await button(reader, '我的').click();
  await button(reader, '我的收藏').click();
  await expectPageText(reader, '## 默认收藏夹 默认 1 篇收藏');
  await button(reader, '默认收藏夹').click();
  await expectPageText(reader, `${author} <赞> 1 没有更多内容了`);
  await button(reader, title).click();
  await button(reader, '取消收藏').click();
  await button(reader, '收藏').waitFor();
  await goBack(reader);
  await reader.getByText('这里啥也没有啊').waitFor();
  await goBack(reader);

  await button(reader, '新建收藏夹').click();
  await reader.getByRole('textbox', { name: '收藏夹名称' }).fill('月令');
  await reader.context().setOffline(true);
  await button(reader, '保存').click();
  await reader.getByText(/^网络异常/).waitFor();
  await reader.context().setOffline(false);
  await button(reader, '保存').click();
  await button(reader, '月令').waitFor();
  await goBack(reader);
  await button(reader, '社区').click();
  await button(reader, title).click();
  await button(reader, '收藏').click();
  expect(await reader.getByRole('dialog').getByRole('button', { pressed: true }).textContent()).toContain('默认');
  await button(reader, '确定').click();
  await button(reader, '取消收藏').waitFor();
});

test('reports a deleted post, and reloads a feed that failed to load when its section is reopened', async () => {
  const page = await openSignedIn(PHONE);
  await publish(page, '去留无意', '云卷云舒');
  await button(page, '社区').click();
  await button(page, '去留无意').click();
  await page.getByText('云卷云舒').last().waitFor();
  await goBack(page);
  const notFound = { status: 404, json: { message: '内容不存在' } };
  await page.route(/\/content\/post\//, (route) => route.fulfill(notFound));
  await button(page, '历史观看').click();
  await page.getByRole('region', { name: '历史观看' }).getByRole('button', { name: '去留无意' }).click();
  await page.getByText('这篇帖子已经不在了').waitFor();
  expect(await button(page, '重试').count()).toBe(0);

  await page.unrouteAll();
  await page.route(/\/content\/(posts|categories)\?/, (route) => route.abort());
  await page.reload();
  await button(page, '社区').click();
  await button(page, '重试').waitFor();
  await page.unrouteAll();
  await button(page, '工具').click();
  await button(page, '社区').click();
  await button(page, '去留无意').waitFor();
  await button(page, '调整标签顺序').waitFor();

  const refreshed = page.waitForRequest(/\/content\/posts\?/);
  await touch(page, 'touchStart', { x: 200, y: 300 });
  for (let y = 320; y <= 600; y += 20) await touch(page, 'touchMove', { x: 200, y });
  await touch(page, 'touchEnd');
  await refreshed;
});

test('shows what is left of an untitled draft and of a post whose cover was deleted', async () => {
  const page = await openSignedIn(PHONE);
  await send(page, '/post/draft', '', '未完待续');
  const post = { id: 'a', title: '有图', summary: '云卷云舒', cover_url: '/files/deleted.png', author: { id: '1' } };
  await page.route(/\/content\/posts\?/, (route) => route.fulfill({ json: { items: [post] } }));
  await button(page, '社区').click();
  await expectPageText(page, '### 有图 云卷云舒');
  await button(page, '发帖').click();
  await button(page, '草稿').click();
  await button(page, /^无标题/).click();
  await page.getByRole('textbox', { name: '正文' }).getByText('未完待续').waitFor();
});

test('publishes, finds and shows a paragraph as long as a book', async () => {
  const page = await openSignedIn(PHONE);
  await publish(page, '长篇', `${'Evaṃ me sutaṃ. 如是我闻。'.repeat(3000)}完`);
  await button(page, '社区').click();
  await button(page, '长篇').waitFor(); // the home page, which is still sliding out, has a button 搜索, too
  await button(page, '搜索').click();
  const announcement = await page.getByRole('region', { name: '搜索' }).locator('[aria-live]').elementHandle();
  const search = async (text: string, result: string) => {
    await page.getByRole('searchbox').fill(text);
    await page.keyboard.press('Enter');
    await expect.poll(() => announcement!.textContent()).toBe(result);
  };
  await search('如是不闻', '暂无搜索结果');
  await search('如是我闻', '共找到 1 条相关结果');
  await button(page, '长篇').click();
  await page.getByText(/完$/).waitFor();
});

test('scrolls to a new comment far below comments with likes', async () => {
  const page = await openSignedIn(PHONE);
  await publish(page, '百家争鸣', '各抒己见');
  const items = Array.from({ length: 100 }, (_, i) => ({ id: 1000 + i, content: `评论${i}`, likes: 1 }));
  await page.route(/\/comments\?/, (route) => route.fulfill({ json: { items } }));
  await button(page, '社区').click();
  await button(page, '百家争鸣').click();
  await page.getByRole('heading', { name: '评论 100' }).waitFor();
  await comment(page, '晚到的一句');
  const isInView = () =>
    page.getByText('晚到的一句').evaluate((text) => {
      const { top, bottom } = text.getBoundingClientRect();
      return top > 0 && bottom < innerHeight;
    });
  await expect.poll(isInView).toBe(true);
});

test('shows a newly published post after the feed was scrolled down, even if scroll events arrive late', async () => {
  const page = await openSignedIn(PHONE);
  for (let i = 1; i <= 20; i++) await publish(page, `旧帖${i}`, '云卷云舒');
  await button(page, '社区').click();
  await button(page, '旧帖20').hover();
  await page.mouse.wheel(0, 1500);
  await button(page, '旧帖8').hover();
  await page.evaluate(() => addEventListener('scroll', (event) => event.isTrusted && event.stopPropagation(), true));
  await button(page, '发帖').click();
  await page.getByRole('textbox', { name: '标题' }).fill('新帖');
  await page.getByRole('textbox', { name: '正文' }).fill('去留无意');
  await button(page, '发布').click();
  await button(page, '卦例').click();
  await button(page, '发布').click();
  await page.getByText('发布成功').waitFor();
  const top = () => button(page, '新帖').evaluate((post) => post.getBoundingClientRect().top);
  await expect.poll(top).toBeGreaterThan(0);
  await page.getByRole('tab', { name: '卦例' }).click();
  await expect.poll(() => button(page, /^[新旧]帖/).allTextContents()).toHaveLength(1);
});
