/*
 * Walks through confirmations, status messages, empty states and refusals in a browser. A test
 * signs in with an empty account or with stored people and charts, goes to a section, clicks, and
 * checks the text of the page; short messages are looked up in the status region through
 * expectMessage. Where a question is declined, a look at the list often follows, to show that
 * nothing was lost before the same step is confirmed. Some tests open a second window in the same
 * browser context, so that both work on the same storage.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { storedChart, storedPerson } from '../scripts/test_kit/fixtures';
import { openForm, openMethod, openSection, START_BUTTON } from './helpers/chart_form';
import {
  boxAtRest,
  button,
  chooseFiles,
  clickButton,
  DESKTOP,
  goBack,
  openSignedIn,
  openWindow,
  PHONE,
  testOnPhoneAndDesktop,
  waitUntilStored,
} from './helpers/harness';
import { swipe } from './helpers/native_input';
import { noteEditor } from './helpers/note_steps';
import { expectPageText, open, readPageText } from './helpers/page_text';

/**
 * What the application asks before it does something, and what it says afterwards or if something
 * is missing.
 */

const DATA = {
  user_characters_list: [
    storedPerson('王女士', '1990-05-20T08:30:00.000', { gender: '女', category: '家人' }),
    storedPerson('陈先生', '1962-03-04T05:06:00.000', { category: '朋友', birthDate: null }),
  ],
  saved_gua_xiang_list: [
    storedChart('新居', { guaZhu: '王女士', notes: '面东' }),
    storedChart('书房'),
  ],
};

/**
 * Clicks a button, and waits for the message that it shows. Hides the previous one, which may have
 * the same text.
 */
async function expectMessage(page: Page, name: string | RegExp, message: string | RegExp) {
  // The old messages must be hidden before the click, or the new one could be hidden with them.
  // evaluateAll doesn't wait and accepts an empty list, so the first message of a test needs no
  // special case. waitFor wants a visible element, which a hidden paragraph is not.
  await page
    .getByRole('status')
    .locator('p')
    .evaluateAll((texts) => {
      for (const text of texts) text.setAttribute('hidden', '');
    });
  await clickButton(page, name);
  await page.getByRole('status').getByText(message).first().waitFor();
}

/** Opens the section 我的 in another window of the same user. */
async function openOtherWindow(page: Page) {
  // Pages of one browser context share their storage, so a change in one window can reach the
  // other. A new context would start without the data of the user.
  const other = await page.context().newPage();
  await other.goto(page.url());
  await openSection(other, '我的');
  return other;
}

test('asks before something is deleted, says what, and keeps it if the user declines', async () => {
  const page = await openSignedIn(DESKTOP, undefined, DATA);
  await openSection(page, '我的');
  await clickButton(page, '学习记录');
  // Only the chart 新居 has notes, so only its question mentions them. The one for 书房 below speaks
  // of the record alone.
  await open(page, '删除 王女士：新居', '确定要删除“王女士：新居”记录及其笔记吗？');
  await clickButton(page, '取消');
  await open(
    page,
    '删除 安宁：书房',
    '## 确认删除 确定要删除“安宁：书房”记录吗？此操作无法撤销。 [取消] [删除]',
  );
  await clickButton(page, '取消');
  // Both deletions were declined, so the count still has to be 2.
  await expectPageText(page, '共 2 条记录 [新居]');
  // The first click on 奇门 turns the filter on, and neither stored chart passes it. The second
  // click turns it off again and brings back both.
  await open(page, '奇门', '暂无记录');
  await expectPageText(page, '## 这里啥也没有啊 换个关键词或筛选条件试试');
  await open(page, '奇门', '共 2 条记录');
  await goBack(page);

  await clickButton(page, '我的命库');
  // One stored chart names 王女士 as its person, hence the offer to delete 1 record along with her.
  await open(
    page,
    '删除 王女士',
    `## 确认删除 确定要删除 王女士 的记录吗？此操作无法撤销。 [同时删除其 1 条学习记录和笔记] [取消] [删除]`,
  );
  await clickButton(page, '取消');
  await expectPageText(page, '共 2 位');
  // The button also carries the number of people in the group, so only the start of its name is
  // matched.
  await open(page, /^同学/, '暂无人物 ## 暂无人物数据 此分组还没有人物');
  await goBack(page);

  await openSection(page, '设置');
  await open(
    page,
    '退出登录',
    `## 确认退出 您确定要退出登录吗？退出后需要重新登录才能使用完整功能。
     命库和排盘记录仍会保留在此设备上，之后在这里登录的人也能看到。 [取消] [退出]`,
  );
  await clickButton(page, '取消');
  await openSection(page, '我的');
  await expectPageText(page, '我的命库');
});

test('edits the groups of people, rejects unsuitable names, and asks before changes would be lost', async () => {
  const page = await openSignedIn(DESKTOP, undefined, DATA);
  await openSection(page, '我的');
  await clickButton(page, '我的命库');
  await clickButton(page, '管理分组');
  await expectMessage(page, '删除 家人', '“家人”中的 1 人不会删除，可在“全部”中找到');
  await open(page, '添加分组', '## 添加新分组 分组名称= [取消] [确定]');
  // The second name has 11 characters, one more than allowed. 全部 is the view of all people and not
  // one of the groups that can be removed, yet its name counts as taken too. After an error the
  // dialog stays open, so the next round can fill the same field.
  for (const [name, error] of [
    ['', '请输入分组名称'],
    ['一二三四五六七八九十一', '分组名称最多10个字'],
    ['朋友', '该分组名称已存在'],
    ['全部', '该分组名称已存在'],
  ]) {
    await page.getByRole('textbox', { name: '分组名称' }).fill(name);
    await open(page, '确定', error);
  }
  await page.getByRole('textbox', { name: '分组名称' }).fill('同门');
  await clickButton(page, '确定');
  await expectPageText(
    page,
    '[移动 其他] 其他 [删除 其他] [移动 同门] 同门 [删除 同门] 提示：长按并拖动可调整分组顺序',
  );
  // Changes to the groups wait for 保存. Going back with the deletion of 家人 and the new 同门 still
  // unsaved therefore brings up the question.
  await open(page, '返回', '## 未保存 修改尚未保存，是否保存后再返回？ [不保存] [保存]');
  await expectMessage(page, '保存', '分组信息已保存');
  // 王女士 belonged to the deleted group and now counts only under 全部, which is why that shows 2
  // while the groups add up to 1. The new group comes last.
  await expectPageText(page, '[✓全部 2] [朋友 1] [同学 0] [同事 0] [客户 0] [其他 0] [同门 0]');
});

test('keeps a history of viewed posts and of searches until the user clears it', async () => {
  const page = await openSignedIn(DESKTOP);
  await openSection(page, '社区');
  // Opening a post is what puts it into the history. The one viewed last comes first, so 梅花易数基础
  // heads the list below.
  for (const title of ['六爻占卜详解', '梅花易数基础']) {
    await clickButton(page, title);
    await page.getByRole('heading', { name: title, level: 1 }).waitFor();
    await goBack(page);
  }
  await open(page, '历史观看', '# 历史观看 2 条 [清空] 搜索标题或昵称= ### 梅花易数基础');
  await page.getByRole('searchbox').last().fill('六爻');
  // The list may change a moment after the input, so the absence is polled instead of being
  // checked once.
  await expect.poll(() => readPageText(page)).not.toContain('梅花易数基础');
  await page.getByRole('searchbox').last().fill('紫微');
  await expectPageText(page, '## 未找到相关记录');
  await page.getByRole('searchbox').last().fill('');
  await open(page, '从历史记录中移除', '1 条 [清空]');
  await open(
    page,
    '清空',
    '## 清空历史记录 确定要清空所有历史观看记录吗？此操作不可撤销。 [取消] [清空]',
  );
  // The same keys open the search further down, where no dialog is in the way. Here the list has
  // to be back after 取消, without a search on top of it.
  await page.keyboard.press('Control+k'); // does nothing below a dialog
  await open(page, '取消', '1 条 [清空]');
  // The first click opens the question and the second confirms it; both buttons have the same
  // name.
  await clickButton(page, '清空');
  await expectMessage(page, '清空', '已清空历史记录');
  await expectPageText(page, '# 历史观看 ## 暂无历史记录');

  await page.keyboard.press('Control+k');
  await expectPageText(page, '## 输入关键词，开始搜索');
  // 六爻 is searched twice but must be listed once, and before 无此词, because the latest search comes
  // first. A word without results is remembered as well.
  for (const word of ['六爻', '无此词', '六爻']) {
    await page.getByRole('searchbox').last().fill(word);
    await page.keyboard.press('Enter');
    await expectPageText(page, word === '六爻' ? '条相关结果' : '未找到与 "无此词" 相关的内容');
  }
  await page.getByRole('searchbox').last().fill('');
  await expectPageText(page, '## 搜索历史 [清空] [六爻] [移除 六爻] [无此词] [移除 无此词]');
  await open(page, '六爻', '条相关结果');
  await page.getByRole('searchbox').last().fill('');
  await clickButton(page, '移除 无此词');
  await expect.poll(() => button(page, '无此词').count()).toBe(0);
  // Unlike the history of viewed posts, the searches are cleared without a question.
  await open(page, '清空', '## 输入关键词，开始搜索');
});

test('schedules a post, and deletes a draft after a question', async () => {
  const page = await openSignedIn(DESKTOP);
  await openSection(page, '社区');
  await clickButton(page, '发帖');
  await page.getByRole('textbox', { name: '标题' }).fill('明日黄花');
  await page.getByRole('textbox', { name: '正文' }).fill('相逢不用忙归去');
  await open(page, '返回', '## 未保存 是否保存当前内容为草稿？ [不保存] [保存]');
  await expectMessage(page, '保存', '草稿已保存');
  // The editor opens anew after the draft was saved. The text is typed once more, so that it is
  // still there for publishing after the draft has been deleted.
  await clickButton(page, '发帖');
  await page.getByRole('textbox', { name: '标题' }).fill('明日黄花');
  await page.getByRole('textbox', { name: '正文' }).fill('相逢不用忙归去');
  await open(page, '草稿', '## 草稿箱 [关闭] [明日黄花');
  await open(page, '删除', '## 确认删除 确定要删除草稿“明日黄花”吗？ [取消] [删除]');
  await expectMessage(page, '删除', '草稿已删除');
  await expectPageText(page, '## 草稿箱 [关闭] ## 暂无草稿');
  await clickButton(page, '关闭');

  await open(page, '发布', '## 发布设置 ### 选择分类 选择分类: [学习] [命理]');
  // A negative number goes to earlier years and a positive one to later years, one key press per
  // year. The other wheels keep their values.
  const pickYear = async (years: number) => {
    await clickButton(page, /^定时发布/);
    await page.getByRole('listbox', { name: '年', exact: true }).focus();
    for (let i = 0; i < Math.abs(years); i++) {
      await page.keyboard.press(years < 0 ? 'ArrowUp' : 'ArrowDown');
    }
    await clickButton(page, '确定');
  };
  await pickYear(-1);
  await page.getByRole('status').getByText('不能选择过去的时间').waitFor();
  await pickYear(1);
  await clickButton(page, '命理');
  await expectMessage(page, '发布', '定时发布设置成功');
  // In the editor the title is a text field and not a heading, so a heading with this name could
  // only come from a published post. A scheduled one must not be shown yet.
  await expect.poll(() => page.getByRole('heading', { name: '明日黄花' }).count()).toBe(0);
});

test('says what is missing for a chart of a person, and restores what was typed', async () => {
  const page = await openSignedIn(DESKTOP, undefined, DATA);
  await openForm(page, '四柱八字', { moment: '2025-07-25T08:05' });
  // The requirements appear one after the other: saving the person needs a name, and once that is
  // given, true solar time needs a place of birth.
  await page.getByRole('switch', { name: '存入命库' }).check();
  await expectMessage(page, START_BUTTON, '勾选了“存入命库”，请先输入命主姓名');
  await page.getByRole('textbox', { name: '命主姓名' }).fill('林黛玉');
  await page.getByRole('switch', { name: '真太阳时' }).check();
  await expectMessage(page, START_BUTTON, '使用真太阳时必须选择出生地');
  // Reloading before the name has reached the storage would leave nothing to restore.
  await waitUntilStored(page, '林黛玉');
  await page.reload();
  await openForm(page, '四柱八字', { moment: '2025-07-25T08:05' });
  await page.getByRole('status').getByText('已恢复上次填写的内容').waitFor();
  await expectPageText(page, '姓名：林黛玉');

  await clickButton(page, '选择命主');
  await expectMessage(page, START_BUTTON, '请先选择命主');
  await clickButton(page, /^命主信息/);
  // 陈先生 is stored with birthDate null, so he can be chosen, but no chart can be cast for him.
  await page.getByRole('dialog').getByText('陈先生').click();
  await expectMessage(page, START_BUTTON, '该命主未设置生辰时间');
});

test('changes the month of the calendar by a swipe, and the date pickers of all pages in its settings', async () => {
  const page = await openSignedIn(PHONE);
  await clickButton(page, /^万年历/);
  await boxAtRest(button(page, '今')); // until the page has slid in
  const month = page.getByRole('region', { name: /年\d+月$/ });
  // The calendar doesn't open at a fixed month, so the test remembers the label and only expects
  // it to differ after the swipe.
  const shown = await month.getAttribute('aria-label');
  // Less than a fifth of the width, but fast.
  await swipe(page, { x: 200, y: 300 }, { x: 150, y: 300 });
  await expect.poll(() => month.getAttribute('aria-label')).not.toBe(shown);
  await open(
    page,
    '设置',
    `## 时间选择器 [使用新版简约时间选择器 仅在手机上生效；简约选择器只能滚动选择，不能输入日期] ## 默认历法
     打开时间选择器时默认显示的历法 默认历法: [✓阳历] [阴历] [干支历]`,
  );
  await clickButton(page, '干支历');
  await page.getByRole('switch').check();
  await goBack(page);
  await clickButton(page, '选择日期时间');
  // Wheels for the pillars show that the new default calendar is in effect. Waiting for them also
  // gives the next check its meaning, since the field for typed dates would be absent before the
  // picker opens too.
  await page.getByRole('listbox', { name: '年干' }).waitFor();
  expect(await page.getByPlaceholder(/年月日时分秒/).count()).toBe(0);
});

test('reports files that contain no charts, and that there is nothing to export', async () => {
  const page = await openSignedIn(DESKTOP);
  await openSection(page, '我的');
  await clickButton(page, '学习记录');
  await expectMessage(page, '导出记录', '暂无记录可导出');
  // The name and the type fit, but a lone brace is no complete JSON. The question about the mode
  // still comes first, and the import fails once a mode is chosen. The click is passed as a
  // function, so chooseFiles decides when it happens.
  await chooseFiles(page, () => clickButton(page, '导入记录'), {
    name: '照片.json',
    mimeType: 'application/json',
    buffer: Buffer.from('{'),
  });
  await expectPageText(
    page,
    `## 选择导入模式 [关闭] 请选择如何处理导入的记录 文件中没有命库人物
     [合并模式 保留现有记录，添加新记录和新笔记；两处都有的以最后修改的为准，曾在此删除的也会恢复]
     [覆盖模式 清空现有记录，导入全部记录]`,
  );
  await expectMessage(page, /^覆盖模式/, '导入失败：');
});

/** Simulates an iPhone, on which the first files can't be shared for these reasons. */
function shareAsIphone(failures: string[]) {
  // Each call takes one reason off the list and fails with it; once the list is empty, sharing
  // succeeds. The function runs inside the page, so it can use only its argument and what the
  // browser provides.
  const share = async () => {
    const reason = failures.shift();
    if (reason) throw new DOMException('', reason);
  };
  Object.assign(navigator, { standalone: true, canShare: () => true, share });
}

test('shares exported charts on an iPhone, and asks for another tap if the first one was too long ago', async () => {
  const page = await openSignedIn(PHONE, undefined, {
    saved_gua_xiang_list: [storedChart('新居')],
  });
  // An init script takes effect when a page loads, hence the reload. The first call fails as if
  // the tap were too long ago, which leads to the dialog with 保存. The second fails as if the user
  // had cancelled, so the dialog closes without a message of success. The third works.
  await page.addInitScript(shareAsIphone, ['NotAllowedError', 'AbortError']);
  await page.reload();
  await openSection(page, '我的');
  await clickButton(page, '学习记录');
  await clickButton(page, '更多');
  await open(page, /^导出记录/, '## 文件已准备好 排盘记录_');
  await clickButton(page, '保存'); // and cancels
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
  // Looked up only after the dialog has closed, because by then a wrong message of success would
  // have had its chance to appear.
  expect(await page.getByText('导出成功').count()).toBe(0);
  await clickButton(page, '更多');
  await expectMessage(page, /^导出记录/, '导出成功：1 条记录');
});

test('finds methods and tools by name, until another tab is opened', async () => {
  const page = await openSignedIn(DESKTOP);
  await openSection(page, '工具');
  const search = page.getByPlaceholder('搜索术数、工具...');
  await search.fill('六壬');
  await expectPageText(
    page,
    `## 术数 [大六壬 术数] [小六壬 术数] ## 工具 [六壬式盘 天中作斗杓，天列十二星，地列十二辰]`,
  );
  await search.fill('手相');
  await expectPageText(page, '## 未找到「手相」相关内容');
  // Opening a tab has to end the search: 六壬式盘 doesn't match 手相, so it could not be listed
  // otherwise.
  await page.getByRole('tab', { name: '工具' }).click();
  await button(page, /六壬式盘/).waitFor();
});

test('confirms what a reader does with a post, and deletes a comment after a question', async () => {
  const page = await openSignedIn(DESKTOP);
  await openSection(page, '社区');
  await clickButton(page, '六爻占卜详解');
  await expectPageText(page, '评论: ## 暂无评论 评论= [点赞] [收藏] [写评论]');
  // The order matters, because each click renames its button: 点赞 turns into 取消点赞 and back. Some
  // messages equal the name of the button, so they are searched for in the status region alone.
  for (const [name, message] of [
    ['点赞', '点赞成功'],
    ['取消点赞', '取消点赞'],
    ['收藏', '已收藏到默认收藏夹'],
    ['取消收藏', '取消收藏'],
  ]) {
    await expectMessage(page, name, message);
  }
  const field = page.getByRole('textbox', { name: '评论' });
  await field.fill('受教了');
  await field.press('Enter');
  await page.getByRole('status').getByText('评论成功').waitFor();
  await page.getByRole('article').getByRole('button', { name: '更多' }).last().click();
  await expectPageText(page, '## 评论 [关闭] [删除评论]');
  await open(
    page,
    '删除评论',
    '## 删除评论 确定要删除这条评论吗？删除后将在30天后被永久删除。 [取消] [删除]',
  );
  await open(page, '取消', '受教了');
  // Declining also closed the menu, so it has to be opened again.
  await page.getByRole('article').getByRole('button', { name: '更多' }).last().click();
  await clickButton(page, '删除评论');
  await expectMessage(page, '删除', '评论已删除');
  await expectPageText(page, '评论: ## 暂无评论');
});

testOnPhoneAndDesktop('shows the posts of each category', async (size, form) => {
  const page = await openSignedIn(size);
  // On a phone the categories form a page with a heading of the first level, on a desktop a dialog
  // with a button to close it.
  const [list, title] =
    form === 'phone' ? ['# 全部分类', '# 疾病 疾病'] : ['## 全部分类 [关闭]', '疾病'];
  await open(
    page,
    '更多',
    `${list} [学习] [命理] [卦例] [命例] [知识问答] [感情] [分析] [求财] [疾病] [出行]`,
  );
  await open(page, '疾病', `${title} 探索疾病的内容 ## 暂无内容`);
});

test('names each invalid entry when a phone number is changed', async () => {
  const page = await openSignedIn(DESKTOP, '13700000021');
  await openSection(page, '设置');
  await clickButton(page, /^手机号/);
  // Each step fills in just what the previous message asked for, so the next missing entry is
  // named: first the old code, then the new number, then the new code.
  await open(page, '发送新机验证码', '请输入6位原机验证码');
  await page.getByLabel('原机验证码').fill('123456');
  await open(page, '发送新机验证码', '请输入11位新手机号');
  await page.getByLabel('新手机号').fill('13700000022');
  await open(page, '确认换绑', '请输入6位新机验证码');
  await page.keyboard.press('Escape');
  // The name and the type say PNG, but the bytes are plain text, so the failure comes from reading
  // the image and not from the choice of the file.
  await chooseFiles(page, () => clickButton(page, /^头像/), {
    name: '坏图.png',
    mimeType: 'image/png',
    buffer: Buffer.from('no image'),
  });
  await page.getByRole('status').getByText('无法读取图片').waitFor();
});

test('says so if stored data cannot be read, and opens without it on request', async () => {
  const page = await openSignedIn(DESKTOP, undefined, DATA);
  // Lets the application start once with working storage before the reloads below make it fail.
  await button(page, '我的').waitFor();
  for (const [reason, advice] of [
    ['QuotaExceededError', '设备存储空间已满。命库、记录和笔记没有丢失，清理出空间后重试即可。'],
    ['UnknownError', '请关闭其他窗口，或重新启动浏览器后重试。重试之前请不要清除浏览器数据。'],
  ]) {
    // The replacement is in place before the scripts of the page run, so their first attempt to
    // open a database throws. The name is passed as an argument because the function can't see
    // variables of the test. Each reason has its own advice: a full device needs space, another
    // error a restart.
    await page.addInitScript((name) => {
      IDBFactory.prototype.open = () => {
        throw new DOMException('', name);
      };
    }, reason);
    await page.reload();
    await page.getByRole('heading', { name: '暂时无法读取保存的内容' }).waitFor();
    await page.getByText(advice).waitFor();
  }
  await clickButton(page, '只打开能读取的内容');
  await page.getByText('隐私保护提示').first().waitFor();
});

test('says that a person was deleted in another window', async () => {
  const page = await openSignedIn(DESKTOP, undefined, DATA);
  await openSection(page, '我的');
  await clickButton(page, '我的命库');
  await open(page, '王女士', '## 王女士 女 家人');
  const other = await openOtherWindow(page);
  await clickButton(other, '我的命库');
  await clickButton(other, '删除 王女士');
  await clickButton(other, '删除');
  // This window isn't touched after the deletion, so it has to learn of it by itself.
  await expectPageText(page, '## 该人物已被删除');
});

test('filters saved charts on a phone', async () => {
  const page = await openSignedIn(PHONE, undefined, DATA);
  await openSection(page, '我的');
  await clickButton(page, '学习记录');
  await open(page, '筛选', '## 筛选记录 [关闭] 预测术: 预测术 [太乙] [奇门]');
  // On a phone the choice takes effect only with 应用筛选, whereas on a desktop a click on the method
  // filters at once. The pressed button then tells that a filter is active.
  await clickButton(page, '奇门');
  await open(page, '应用筛选', '## 这里啥也没有啊 换个关键词或筛选条件试试');
  await page.getByRole('button', { name: '筛选', pressed: true }).waitFor();
});

test('uses the colors that the user chooses for the mutagens of 紫微斗数', async () => {
  const page = await openSignedIn(DESKTOP);
  await openForm(page, '紫微斗数', { moment: '2025-07-25T08:05' });
  await clickButton(page, START_BUTTON);
  await clickButton(page, '显示设置');
  await page.getByRole('switch', { name: /^色弱模式/ }).check();
  await open(page, '禄', '## 选择禄的颜色');
  // Two digits are no color, but three are the short form: #f60 stands for #ff6600, which the
  // browser reports as rgb(255, 102, 0).
  await page.getByLabel('颜色代码').fill('#f6');
  await expectMessage(page, '确定', '请输入完整的颜色代码，如 #ff6600');
  await page.getByLabel('颜色代码').fill('#f60');
  await clickButton(page, '确定');
  await clickButton(page, '关闭');
  const mark = page.getByRole('region', { name: '三合盘' }).getByText('禄', { exact: true }).last();
  await expect
    .poll(() => mark.evaluate((text) => getComputedStyle(text).backgroundColor))
    .toBe('rgb(255, 102, 0)');
});

test('asks for what a post or a report lacks', async () => {
  const page = await openSignedIn(DESKTOP);
  await openSection(page, '社区');
  await clickButton(page, '六爻占卜详解');
  await clickButton(page, '更多');
  await open(
    page,
    '举报',
    `## 维护社区秩序 您的举报将帮助我们净化社区环境 ## 举报类型 [恶意骚扰] [违法内容] [虚假信息] [欺诈骗钱] [侵权行为] [其他]
     ## 举报内容 举报内容= ## 上传证据 可选 最多上传3张图片，支持截图或相关证据材料 [添加证据] [提交举报]`,
  );
  await expectMessage(page, '提交举报', '请选择举报类型');
  await open(page, '虚假信息', '散布谣言、虚假信息或误导性内容，影响他人判断。');
  await expectMessage(page, '提交举报', '请填写举报内容');
  await page.getByRole('textbox', { name: '举报内容' }).fill('并无此卦');
  // Answers the request in place of the server, so no report leaves the test. It has to be
  // registered before the last click on 提交举报; the attempts above stop at the missing entries.
  await page.route('**/feedback', (route) => route.fulfill({ json: { code: 0 } }));
  await expectMessage(page, '提交举报', '举报已提交，我们将尽快处理！');
  await goBack(page);
  await goBack(page);
  await clickButton(page, '发帖');
  await expectMessage(page, '发布', '请填写标题');
  await page.getByRole('textbox', { name: '标题' }).fill('题');
  await expectMessage(page, '发布', '请填写内容');
  // Puts the cursor into the text first, so that the block has a place to go.
  await noteEditor(page).click();
  await clickButton(page, '添加块');
  await open(page, '排盘记录', '## 这里啥也没有啊 在工具中排盘并保存，就会出现在这里。');
});

test('draws a lot from each set, and shows its verse with the interpretation', async () => {
  const page = await openSignedIn(DESKTOP);
  await openSection(page, '工具');
  await page.getByRole('tab', { name: '工具' }).click();
  await clickButton(page, /签文灵示/);
  // 下一种签 has to clear the verse, or the next round could find the text of the previous draw and
  // pass without a new one.
  for (let set = 0; set < 3; set++) {
    await clickButton(page, '点击抽签');
    await expectPageText(page, '签文为旧时原文，身体不适请就医。 ## 签诗');
    await open(page, '下一种签', '抽签后结果将显示于此');
  }
});

test('asks the consultant a prepared question', async () => {
  const page = await openSignedIn(DESKTOP);
  const questions: string[] = [];
  await page.route('**/chat/completions', async (route) => {
    // The last message of the request is the new question. It is noted before the answer is sent,
    // and the error 500 doesn't matter, since the test is only about what is asked.
    questions.push(route.request().postDataJSON().messages.at(-1).content);
    await route.fulfill({ status: 500 });
  });
  for (const [label, question] of [
    ['今日分析', '帮我分析一下今天的情况'],
    ['事业决策', '我在事业发展上有些困惑，请给我一些建议'],
    ['感情分析', '我想咨询关于感情方面的问题'],
    ['学习建议', '我想学习传统命理学，请给我一些入门建议'],
    ['周易解读', '请为我解读一下卦象的含义'],
  ]) {
    await clickButton(page, 'AI 助手');
    await clickButton(page, label);
    await expect.poll(() => questions).toContain(question);
    await goBack(page);
  }
});

test('restores the settings of 七政四余, and asks whether to save a chart before it closes', async () => {
  const page = await openSignedIn(DESKTOP);
  await openForm(page, '七政四余', { moment: '2025-07-25T08:05' });
  await clickButton(page, START_BUTTON);
  await clickButton(page, '显示设置');
  // Moves away from the default first, because 还原 would otherwise have nothing to show. Afterwards
  // 郑案恒星 is marked again.
  await clickButton(page, '回归今宿');
  await expectMessage(page, '还原', '已还原全部设置');
  await expectPageText(page, '[✓郑案恒星]');
  await open(page, '返回', '## 未保存 当前卦象尚未保存，是否保存后再返回？ [不保存] [保存]');
});

test('lists the conversations with the consultant, reopens one, and deletes them after a question', async () => {
  const page = await openSignedIn(DESKTOP);
  await clickButton(page, 'AI 助手');
  await open(page, '聊天记录', '对话只保留到应用关闭为止，重要内容请复制保存 ## 暂无聊天记录');
  await clickButton(page, '关闭');
  for (const question of ['何时搬家', '宜往何方']) {
    await page.getByRole('textbox', { name: '问题' }).fill(question);
    await clickButton(page, '发送');
    // The button for copying belongs to the reply, so the next conversation starts only once there
    // is one. Each round opens a new conversation, which keeps this search down to a single match.
    await page
      .getByRole('article', { name: 'AI 助手' })
      .getByRole('button', { name: '复制' })
      .waitFor();
    await expectMessage(page, '开始新对话', '开始新对话');
  }
  await clickButton(page, '聊天记录');
  // A conversation is listed under its question. Reopening this one makes it the current one,
  // which decides the wording of the two questions below: deleting 宜往何方 is plain, while deleting
  // 何时搬家 also starts a new conversation.
  await expectMessage(page, /^何时搬家/, '已切换到: 何时搬家');
  await page.getByRole('article', { name: '我' }).getByText('何时搬家').waitFor();
  await clickButton(page, '聊天记录');
  await open(
    page,
    '删除「宜往何方」',
    '## 确认删除 确定要删除对话「宜往何方」吗？删除后将无法恢复。 [取消] [删除]',
  );
  await expectMessage(page, '删除', '对话已删除');
  await open(
    page,
    '删除「何时搬家」',
    '确定要删除当前对话「何时搬家」吗？删除后将无法恢复，并且会自动开始新对话。 [取消] [删除]',
  );
  await expectMessage(page, '删除', '对话已删除，开始新对话');
  await expect.poll(() => page.getByRole('article', { name: '我' }).count()).toBe(0);
});

test('imports the charts of another device, and asks before they replace the existing ones', async () => {
  const page = await openSignedIn(DESKTOP, undefined, DATA);
  await openSection(page, '我的');
  await clickButton(page, '学习记录');
  // storedChart returns JSON text, whereas the file holds the records as objects, so each is
  // parsed first. 书房 exists already and 灶位 is new: merging adds 1, skips 1 and makes 3 of the 2
  // charts. Replacing then leaves only the 2 from the file.
  const charts = [storedChart('书房'), storedChart('灶位')].map((chart) => JSON.parse(chart));
  const pickFile = async () => {
    await chooseFiles(page, () => clickButton(page, '导入记录'), {
      name: '记录.json',
      mimeType: 'application/json',
      buffer: Buffer.from(JSON.stringify({ records: charts })),
    });
  };
  await pickFile();
  await expectMessage(page, /^合并模式/, /新增: 1 条\s*跳过: 1 条/);
  await expectPageText(page, '共 3 条记录');
  await pickFile();
  await open(
    page,
    /^覆盖模式/,
    '## 清空现有记录？ 现有的 3 条记录连同笔记将被删除，文件中没有的无法恢复。 [取消] [清空并导入]',
  );
  await clickButton(page, '清空并导入');
  await expectPageText(page, '共 2 条记录');
});

test('says what a new person lacks, and adds one again who was deleted in another window', async () => {
  const page = await openSignedIn(DESKTOP, undefined, DATA);
  await openSection(page, '我的');
  await clickButton(page, '我的命库');
  await clickButton(page, /^添加/);
  await expectPageText(page, '还需填写：姓名、出生时间、标签');
  const name = page.getByRole('textbox', { name: '姓名' });
  // Tests both sides of the limit: 51 characters bring up the error, and 50 must make it
  // disappear.
  await name.fill('名'.repeat(51));
  await expectPageText(page, '姓名最多50个字');
  await name.fill('名'.repeat(50));
  await expect.poll(() => readPageText(page)).not.toContain('姓名最多');
  await name.fill('');
  await goBack(page);
  await clickButton(page, '编辑 王女士');
  // The new name stays unsaved while the other window deletes the person. Saving then has no
  // record left to change and adds her again, which the other window shows as 2 without a reload.
  await page.getByRole('textbox', { name: '姓名' }).fill('王夫人');
  const other = await openOtherWindow(page);
  await clickButton(other, '我的命库');
  await clickButton(other, '删除 王女士');
  await clickButton(other, '删除');
  await expectPageText(other, '共 1 位');
  await expectMessage(page, '保存人物信息', '该人物已在别处删除，现已重新添加');
  await expectPageText(other, '共 2 位');
});

test('creates a folder of favorites with a name, and deletes it after a question', async () => {
  const page = await openSignedIn(DESKTOP);
  await openSection(page, '我的');
  await clickButton(page, '我的收藏');
  await clickButton(page, /新建|创建/);
  // The name is required; the description isn't mentioned by the error.
  await open(page, '保存', '请输入收藏夹名称');
  await page.getByRole('textbox', { name: '收藏夹名称' }).fill('卦例');
  await page.getByRole('textbox', { name: '收藏夹描述' }).fill('可供对照');
  await expectMessage(page, '保存', '创建成功');
  await expectPageText(page, '卦例 可供对照 0 篇收藏');
  await open(page, '卦例', '# 卦例 搜索标题或昵称= ## 这里啥也没有啊');
  await goBack(page);
  await open(
    page,
    '删除 卦例',
    '## 删除收藏夹 确定要删除「卦例」吗？此操作不可撤销。 [取消] [删除]',
  );
  await open(page, '取消', '卦例 可供对照');
  await clickButton(page, '删除 卦例');
  await clickButton(page, '删除');
  await expect.poll(() => readPageText(page)).not.toContain('卦例');
});

test('shows a note that is saved in another window, unless this one has unsaved changes', async () => {
  const page = await openSignedIn(DESKTOP, undefined, DATA);
  await openSection(page, '我的');
  const other = await openOtherWindow(page);
  // Both windows open the note of the same chart, and the editor must be there in each before
  // anything is typed.
  for (const one of [page, other]) {
    await clickButton(one, '学习记录');
    await clickButton(one, '书房');
    await one.getByRole('tab', { name: '笔记' }).click();
    await noteEditor(one).waitFor();
  }
  const write = async (one: Page, text: string) => {
    await noteEditor(one).click();
    await one.keyboard.type(text);
  };
  await write(page, '宜静');
  await expectMessage(page, '保存笔记', '笔记已保存');
  // The other window has no changes of its own yet, so it takes over the saved text by itself.
  await noteEditor(other).getByText('宜静').waitFor();
  // From here on the other window has unsaved text. It must not be overwritten by 宜净, which
  // differs from the earlier 宜静, so the check below can't confuse them. Saving there merges both
  // versions.
  await write(other, '宜明');
  await write(page, '宜净');
  await expectMessage(page, '保存笔记', '笔记已保存');
  expect(await noteEditor(other).textContent()).not.toContain('宜净');
  await expectMessage(other, '保存笔记', '笔记已保存，并与先前保存的内容合并');
  for (const text of ['宜净', '宜明']) await noteEditor(other).getByText(text).waitFor();
});

test('says how to add a person while the library is empty', async () => {
  const page = await openSignedIn(PHONE);
  await openMethod(page, '四柱八字');
  // Nobody is stored for this user, so the choice of a person can only show the empty library.
  await clickButton(page, '选择命主');
  await open(page, /^命主信息/, '## 暂无人物数据 点击右上角添加');
});

test('names each invalid entry when a user signs in by password', async () => {
  const page = await openWindow(DESKTOP);
  // Answers the notice at the start. The agreement in the sign-in form is a separate checkbox, and
  // without it the form stops before it looks at the entries.
  await clickButton(page, '同意');
  await clickButton(page, '密码登录');
  await expectMessage(page, '立即登录', '请先同意用户协议和隐私政策');
  await page.getByLabel('已阅读并同意').last().check();
  await open(page, '立即登录', '请输入手机号');
  await expectPageText(page, '请输入密码');
  await page.getByLabel('手机号').last().fill('1380000');
  await page.getByLabel('密码', { exact: true }).fill('abc');
  await open(page, '立即登录', '手机号格式不正确');
  await expectPageText(page, '密码长度至少为6位');
  await page.getByLabel('手机号').last().fill('13700000031');
  // Each password breaks one rule. abcdef has the 6 characters that the previous message asks for,
  // yet needs 8; the others have 8 and lack an uppercase letter, a lowercase letter, a digit or a
  // special character. None of them is valid.
  for (const [password, error] of [
    ['abcdef', '密码至少需要8位'],
    ['abcdefgh', '密码需包含至少一个大写字母'],
    ['ABCDEFGH', '密码需包含至少一个小写字母'],
    ['Abcdefgh', '密码需包含至少一个数字'],
    ['Abcdefg1', '密码需包含至少一个特殊字符'],
  ]) {
    await page.getByLabel('密码', { exact: true }).fill(password);
    await open(page, '立即登录', error);
  }
});

test('sorts comments by their likes or their time', async () => {
  const page = await openSignedIn(DESKTOP);
  await openSection(page, '社区');
  await clickButton(page, '梅花易数基础');
  const field = page.getByRole('textbox', { name: '评论' });
  for (const text of ['先到', '后到']) {
    await field.fill(text);
    await field.press('Enter');
    await page.getByRole('article').getByText(text).waitFor();
  }
  // Reduces the page to the order of the two comments. Without a match the result is undefined,
  // and the poll goes on.
  const order = async () => (await readPageText(page)).match(/[先后]到/g)?.join(' ');
  const first = page.getByRole('article').filter({ hasText: '先到' }).last();
  await first.getByRole('button', { name: /^点赞/ }).click();
  await expectPageText(page, '[✓点赞 1]');
  await expect.poll(order).toBe('先到 后到');
  // The button names the order in use, so this click changes from likes to time. The newest
  // comment then comes first, although the older one has the like.
  await clickButton(page, '排序：热度');
  await expect.poll(order).toBe('后到 先到');
});

test('says why the true solar time is unknown', async () => {
  const page = await openSignedIn(PHONE);
  await openForm(page, '六爻', { moment: '2025-07-25T08:05' });
  await clickButton(page, /2025-07-25 08:05/);
  // No location permission was granted to this page, so the message gives that as the reason.
  await expectMessage(page, '获取当前真太阳时', /^位置权限被/);
});
