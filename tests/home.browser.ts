import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import {
  boxAtRest,
  chooseFiles,
  DESKTOP,
  goBack,
  openSignedIn,
  PHONE,
  testOnPhoneAndDesktop,
  waitUntilStored,
} from './helpers/harness';
import { setDeviceHeading, swipe } from './helpers/native_input';
import { expectPageText } from './helpers/page_text';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).last();
const heading = (page: Page, name: string) => page.getByRole('heading', { name, level: 1 }).last();

/** Tells the application that the device has lost or found a network. */
const setOnline = (page: Page, isOnline: boolean) =>
  page.evaluate((value) => {
    Object.defineProperty(navigator, 'onLine', { value, configurable: true });
    dispatchEvent(new Event(value ? 'online' : 'offline'));
  }, isOnline);

/** Opens a page by a button of the current one, waits for its title and text, and goes back. */
async function visit(page: Page, name: string | RegExp, title: string, text: string | RegExp) {
  await button(page, name).click();
  await heading(page, title).waitFor();
  await page.getByText(text).last().waitFor();
  await goBack(page);
}

testOnPhoneAndDesktop(
  'opens every tool and information page from the home page, and goes back',
  async (size, form) => {
    const page = await openSignedIn(size);
    const judgement = await page
      .getByRole('region', { name: '今日卦象' })
      .getByText(/卦辞：/)
      .innerText();
    await expect
      .poll(() =>
        button(page, '精选 1')
          .locator('img')
          .evaluate((image: HTMLImageElement) => image.naturalWidth),
      )
      .toBeGreaterThan(0);
    await visit(page, /^万年历/, '万年历', '今');
    await visit(page, '陪伴营', '陪伴营', '专业导师');
    await visit(page, '排盘记录', form === 'phone' ? '记录' : '排盘记录', /记录/);

    await page.getByRole('tab', { name: '课程' }).click();
    const coursesOf = (name: string) =>
      page.locator('section', { has: page.getByRole('heading', { name }) }).last();
    if (form === 'phone') await visit(page, '查看全部', '全部知识库', '罗经二十四山');
    else await coursesOf('知识库').getByText('罗经二十四山').waitFor();
    await coursesOf('进阶课').getByText('六爻断卦实例').waitFor();
    await page.getByRole('tab', { name: '推荐' }).click();

    await button(page, /^排盘$/).click();
    await page.getByText('奇门遁甲').last().waitFor();
    if (form === 'phone') {
      await page.getByTitle('工具').click();
      await visit(page, /罗经二十四山/, '罗经二十四山', '设备不支持指南针传感器');
    } else await page.getByRole('tab', { name: '工具' }).click();
    await visit(page, /六壬式盘/, '六壬式盘', '将');
    await visit(page, /签文灵示/, '签文灵示', '点击抽签');
    if (form === 'phone') {
      await goBack(page);
      await goBack(page);
    }

    await page.getByRole('button', { name: '我的', exact: true }).click();
    if (form === 'phone') await page.getByText(judgement.replace('卦辞', '')).last().waitFor();
    await visit(page, '反馈中心', '反馈中心', '我们重视您的意见');
    await visit(page, '联系客服', '联系客服', '企业微信二维码');
    await button(page, '关于我们').click();
    await visit(page, '用户协议', '用户协议', '欢迎使用');
    await goBack(page);
  },
);

test('the home page and the calendar follow the clock while they stay open overnight', async () => {
  // With the service worker, which has a timer, too.
  const page = await openSignedIn(DESKTOP, undefined, {}, false);
  await page.clock.install({ time: new Date('2026-12-31T22:30+08:00') });
  await page.reload();
  await button(page, '万年历，今天2026·12·31，冬月廿三，星期四').click();
  await expectPageText(page, '[✓31 己卯 廿三]');
  await page.clock.fastForward('02:00:00');
  await page.locator('[aria-current=date][aria-pressed=true]', { hasText: '庚辰' }).waitFor();
  await expectPageText(page, '所选日期: 1 2027年1月 ## 冬月廿四 星期五 第1周 00:3');
  await goBack(page);
  await button(page, '万年历，今天2027·1·1，冬月廿四，星期五').waitFor();
  // The hexagram of the new day was drawn.
  await waitUntilStored(page, '"daily_gua_last_date":"2027-1-1"');
});

test('opens a course in the shop and its checkout page, which charges nothing', async () => {
  const page = await openSignedIn(PHONE);
  await boxAtRest(button(page, '排盘记录')); // until the page has been laid out
  await swipe(page, { x: 320, y: 640 }, { x: 40, y: 640 });
  await page.getByRole('tab', { name: '课程', selected: true }).waitFor();
  await button(page, /^干支与节气/).click();
  await page.getByRole('heading', { name: '干支与节气' }).waitFor();
  await goBack(page);
  await button(page, /八字格局与用神/).click();
  expect(await page.locator('iframe').getAttribute('sandbox')).not.toContain('top-navigation');
  await page.getByRole('progressbar').waitFor({ state: 'detached' });
  await setOnline(page, false);
  await button(page, '重新加载').click();
  await page.getByText('请检查网络连接后重试').waitFor();
  await setOnline(page, true);
  await page.getByRole('progressbar').waitFor({ state: 'detached' });
  await page.frameLocator('iframe').getByRole('button', { name: '立即购买' }).click();
  await expectPageText(page, '演示：此页不会发生真实支付 ## 商品信息 ### 八字格局与用神');
  await page.getByText(/^商品编号：PRD\d{6}$/).waitFor();
  await expectPageText(page, '## 支付方式');
  await button(page, '立即支付 ¥299.00').click();
  await page.getByText(/演示完成，没有发生真实支付|支付失败，请重试/).waitFor();
  expect(await page.title()).toBe('商品购买 - Lumivar');
});

test('shows the featured images in turn, and opens encrypted pages from them, which cannot control the application', async () => {
  const page = await openSignedIn(PHONE);
  const dots = page.getByRole('region', { name: '精选' }).locator('i');
  const currentDot = () =>
    dots.evaluateAll((all) => all.findIndex((dot) => 'current' in dot.dataset));
  await expect.poll(currentDot).toBe(1);
  const message = JSON.stringify({ action: 'showToast', params: { message: '中奖' } });
  const body = `<script>parent.postMessage('${message}', '*')</script>活动`;
  await page.route('https://example.com/', (route) =>
    route.fulfill({ contentType: 'text/html; charset=utf-8', body }),
  );
  let url = 'https://example.com';
  await page.route(/url\.json$/, (route) => route.fulfill({ json: { url } }));
  await page.reload();
  await button(page, '精选 1').click();
  await page.frameLocator('iframe').getByText('活动').waitFor();
  await goBack(page);
  expect(await page.getByText('中奖').count()).toBe(0);

  url = 'http://example.com';
  await page.reload();
  await button(page, '精选 1').click();
  await page.getByText('无法加载页面: http://example.com').waitFor();
});

test('switches to the next set of lots and back', async () => {
  const page = await openSignedIn(PHONE);
  await page.getByRole('button', { name: '工具', exact: true }).click();
  await page.getByTitle('工具').click();
  await button(page, /签文灵示/).click();
  const sets = page.locator('[aria-live]', { hasText: '古代占卜之一' });
  const first = await sets.innerText();
  await button(page, '下一种签').click();
  await expect.poll(() => sets.innerText()).not.toBe(first);
  await button(page, '上一种签').click();
  await expect.poll(() => sets.innerText()).toBe(first);
});

test('keeps feedback that could not be sent in its form', async () => {
  const page = await openSignedIn(PHONE);
  await page.getByRole('button', { name: '我的', exact: true }).click();
  await button(page, '反馈中心').click();
  await button(page, '内容反馈').click();
  await expectPageText(page, '关于应用内容的准确性、完整性或相关性的反馈。');
  await button(page, '其他').click();
  await expectPageText(page, '[内容反馈] [✓其他]');
  for (let count = 1; count <= 3; count++) {
    await chooseFiles(page, () => button(page, '添加图片').click(), 'public/icons/app-192.png');
    await page.getByRole('img', { name: `图片 ${count}` }).waitFor();
  }
  // Without a button to add a fourth.
  await expectPageText(page, '<图片 3> [移除图片 3] [提交反馈]');
  await page.getByRole('textbox', { name: '反馈内容' }).fill('写得很好');
  await button(page, '提交反馈').click();
  await page.getByText(/^没有发送/).waitFor();
  expect(await page.getByRole('textbox', { name: '反馈内容' }).inputValue()).toBe('写得很好');

  await button(page, '移除图片 3').click();
  await expectPageText(page, '<图片 2> [移除图片 2] [添加图片]');
  await page.route('**/feedback', (route) => route.fulfill({ json: { code: 0 } }));
  await button(page, '提交反馈').click();
  await page.getByText('反馈已提交').waitFor();
  expect(await page.getByRole('textbox', { name: '反馈内容' }).inputValue()).toBe('');
});

test('reports a missing QR code of the customer service only with a network connection', async () => {
  const page = await openSignedIn(PHONE);
  await button(page, '我的').click();
  await setOnline(page, false);
  await button(page, '联系客服').click();
  await page.getByText('请检查网络连接').waitFor();
  await setOnline(page, true);
  await page.getByText('二维码尚未设置').waitFor();
});

test('the compass follows the device', async () => {
  const page = await openSignedIn(PHONE);
  await page.getByRole('button', { name: '工具', exact: true }).click();
  await page.getByTitle('工具').click();
  await button(page, /罗经二十四山/).click();
  await page.getByText('设备不支持指南针传感器').waitFor();
  await setDeviceHeading(page, 90);
  await button(page, '重试').click();
  await page.getByRole('img', { name: /方位 (89|90) 度/ }).waitFor();
  await page.getByText('卯山 酉向').waitFor();
  const positions = await page.getByRole('img', { name: /^方位/ }).evaluate((dial) =>
    [...'南午西酉北子东卯'].map((name) => {
      const text = [...dial.querySelectorAll('text')].find(
        ({ textContent }) => textContent === name,
      )!;
      return [text.x, text.y].map(({ baseVal }) => Math.sign(Math.round(baseVal[0].value))).join();
    }),
  );
  // South is at the top.
  expect(positions).toEqual(['0,-1', '0,-1', '1,0', '1,0', '0,1', '0,1', '-1,0', '-1,0']);
});
