import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { storedChart } from '../scripts/test_kit/fixtures';
import { type FlakyProxy, type NetworkFault, startFlakyProxy } from './helpers/flaky_proxy';
import {
  application,
  chooseFiles,
  clickButton,
  goBack,
  openSignedIn,
  openWindow,
  readPreferences,
  storePreferences,
  testInChromium,
} from './helpers/harness';
import { noteEditor } from './helpers/note_steps';
import { RECORDING } from './helpers/recording';

/** A phone on which the toolbars of the browser are visible. */
const SMALL_PHONE = { width: 390, height: 664 };

let proxy: FlakyProxy;
beforeAll(async () => {
  proxy = await startFlakyProxy(application.url);
});
afterEach(() => proxy.failRequests());
afterAll(() => proxy.close());

/** Large enough for an upload to a presigned URL. */
const LONG_RECORDING = Buffer.concat([RECORDING, Buffer.alloc(6 * 1024 * 1024)]);

/**
 * Pretends to be online: a test machine without a network would wait for one instead of retrying.
 */
const beOnline = () => Object.defineProperty(navigator, 'onLine', { get: () => true });

/** Opens a window with a signed-in user whose requests go through the flaky proxy. */
async function openThroughProxy(): Promise<Page> {
  const chart = storedChart('新居');
  const directPage = await openSignedIn(undefined, undefined, { saved_gua_xiang_list: [chart] });
  const preferences = await readPreferences(directPage);
  await directPage.close();
  const page = await openWindow(SMALL_PHONE);
  await page.addInitScript(beOnline);
  await page.goto(`${proxy.url}/icons/app-192.png`);
  await storePreferences(page, preferences);
  await page.goto(proxy.url);
  return page;
}

/** Returns a photo as large as those of cameras, in a single color. */
const photo = async (name: string, background: string) => ({
  name,
  mimeType: 'image/jpeg',
  buffer: await sharp({ create: { width: 4000, height: 3000, channels: 3, background } })
    .jpeg()
    .toBuffer(),
});

const COLORS = ['red', 'orange', 'yellow', 'green', 'cyan', 'blue', 'purple', 'brown', 'black'];

async function choose(page: Page, kind: string, files: Parameters<Page['setInputFiles']>[1]) {
  await clickButton(page, '添加块');
  await chooseFiles(page, () => clickButton(page, kind), files);
}

const paste = (page: Page, html: string) =>
  noteEditor(page).evaluate((text, html) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/html', html);
    text.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    );
  }, html);

/**
 * Returns the paragraphs of a text and the colors of its photos in order. The editor has their
 * names, `red.jpg` for example, and a published post doesn't.
 */
const shownIn = (text: ReturnType<typeof noteEditor>) =>
  text.evaluate(
    async (element, colors) => {
      const context = document.createElement('canvas').getContext('2d')!;
      const readPixel = () => [...context.getImageData(0, 0, 1, 1).data];
      const pixels = colors.map((color) => {
        context.fillStyle = color;
        context.fillRect(0, 0, 1, 1);
        return readPixel();
      });
      const colorOf = async (photo: HTMLImageElement) => {
        photo.loading = 'eager';
        await photo.decode();
        context.drawImage(photo, 0, 0, 1, 1);
        const shown = readPixel();
        const distances = pixels.map((pixel) =>
          Math.hypot(...pixel.map((value, i) => value - shown[i])),
        );
        return colors[distances.indexOf(Math.min(...distances))];
      };
      const parts = [...element.querySelectorAll('p, li, button[aria-label^="查看图片"]')];
      const texts = parts.map((part) => {
        const name = part.ariaLabel?.match(/(\w+)\.jpg/)?.[1];
        return name ?? (part.ariaLabel ? colorOf(part.querySelector('img')!) : part.textContent);
      });
      return (await Promise.all(texts)).filter(Boolean);
    },
    ['gray', ...COLORS],
  );

test('loads posts even if the connection was lost in the middle of the response', async () => {
  const page = await openThroughProxy();
  proxy.failRequests('response lost', /GET .*posts/, true);
  await clickButton(page, '社区');
  // The hidden home page lists it, too.
  await page.getByRole('button', { name: '六爻占卜详解' }).waitFor();
  expect(proxy.failedCount).toBeGreaterThan(0);
});

testInChromium(
  'publishes a long post completely from a slow phone on a flaky network, with photos added just before',
  async () => {
    const page = await openThroughProxy();
    const device = await page.context().newCDPSession(page);
    await device.send('Emulation.setCPUThrottlingRate', { rate: 4 });
    await clickButton(page, '社区');
    await clickButton(page, '发帖');
    await page.getByRole('textbox', { name: '标题' }).fill('路上写的');
    await noteEditor(page).click();
    await page.keyboard.type('出门前。');
    await choose(page, '图片', [
      await photo('gray.jpg', 'gray'),
      { ...(await photo('坏.jpg', 'gray')), buffer: Buffer.from('x') },
    ]);
    await page.keyboard.type('照片还在处理，先写下去。'); // below the photo, in one paragraph
    await page.keyboard.press('Enter');
    await paste(page, '<ol><li>先看<ul><li>门</li></ul></li><li>再看</li></ol>');
    await page.keyboard.press('Enter');
    await page.keyboard.press('Enter');
    await choose(page, '音频', { name: '讲解.wav', mimeType: 'audio/wav', buffer: RECORDING });
    await clickButton(page, '添加块');
    await clickButton(page, '排盘记录');
    await clickButton(page, '新居');
    await clickButton(page, '确认选择');
    await clickButton(page, '插入');
    await page.keyboard.type('最后是九张照片：');
    await choose(
      page,
      '图片',
      await Promise.all(COLORS.map((color) => photo(`${color}.jpg`, color))),
    );

    await clickButton(page, '发布');
    await clickButton(page, '卦例');
    const publishWithFault = async (fault: NetworkFault, url: RegExp, message: string | RegExp) => {
      proxy.failRequests(fault, url);
      await clickButton(page, '发布');
      await expect.poll(() => proxy.failedCount).toBeGreaterThan(0);
      if (fault === 'no response') await clickButton(page, '取消');
      await expect.poll(() => page.locator('[aria-busy=true]').count()).toBe(0);
      await page.getByText(message).waitFor();
      proxy.failRequests();
    };
    await publishWithFault('cut', /POST .*draft/, '网络异常，请检查网络后重试');
    await publishWithFault('no response', /POST .*assets/, '已取消，写好的内容都在');
    await publishWithFault('captive portal', /POST .*assets/, '网络异常，请检查网络后重试');
    await publishWithFault('captive portal', /POST .*validate/, '网络异常，请检查网络后重试');
    const written = await shownIn(page.getByLabel('正文')); // behind the sheet
    await publishWithFault('response lost', /POST .*publish/, '发布成功');

    expect(written.slice(0, 6)).toEqual([
      '出门前。',
      'gray',
      '照片还在处理，先写下去。',
      '先看',
      '门',
      '再看',
    ]);
    expect(written.slice(-9)).toEqual(COLORS);
    const reader = await openSignedIn();
    await clickButton(reader, '社区');
    await clickButton(reader, '路上写的');
    const post = reader.getByRole('article').filter({ hasText: '照片还在处理' }).last();
    await post.getByText('最后是九张照片：').waitFor();
    expect(await shownIn(post)).toEqual(written);
  },
);

testInChromium(
  'startup, sign-in and account deletion succeed on the second try on a flaky network, whatever was lost',
  async () => {
    const phone = '13700000009';
    const page = await openWindow(SMALL_PHONE);
    proxy.failRequests('cut', /assets.start.*js/);
    await page.goto(proxy.url);
    await page.getByText('内容没有加载，请检查网络').waitFor();
    proxy.failRequests();
    await clickButton(page, '同意'); // the page has reloaded by itself
    await page.getByLabel('手机号').fill(phone);
    await page.getByLabel('已阅读并同意').check();
    await clickButton(page, '获取验证码');
    await page.getByText('验证码已发送，请注意查收').waitFor();
    await page.getByLabel('验证码').fill(application.smsCode(phone));
    const clickAndLoseResponse = async (name: string, message: RegExp) => {
      proxy.failRequests('response lost', /POST .*login|DELETE/);
      await clickButton(page, name);
      await page.getByText(message).waitFor();
      proxy.failRequests();
    };
    await clickAndLoseResponse('立即登录', /^网络异常，请检查网络后重试/);
    await clickButton(page, '立即登录');
    await page.getByText('登录成功').waitFor();

    await page.getByText('会员').click();
    await clickButton(page, '设置');
    await clickButton(page, '注销账户');
    await clickAndLoseResponse('确认注销', /^注销失败：网络异常/);
    await clickButton(page, '注销账户');
    await clickButton(page, '确认注销');
    await page.getByText('账户已注销').waitFor();
  },
);

testInChromium(
  'recovers from a network change without user input, and does nothing twice',
  async () => {
    const phone = '13700000010';
    const page = await openWindow(SMALL_PHONE);
    await page.addInitScript(beOnline);
    proxy.failRequests('response lost', / \/\w/, true); // every request fails, but only once
    await page.goto(proxy.url);
    await clickButton(page, '同意');
    await page.getByLabel('手机号').fill(phone);
    await page.getByLabel('已阅读并同意').check();
    await clickButton(page, '获取验证码');
    await page.getByText('验证码已发送，请注意查收').waitFor();
    await page.getByLabel('验证码').fill(application.smsCode(phone));
    await clickButton(page, '立即登录');
    await page.getByText('登录成功').waitFor();

    await clickButton(page, '社区');
    await clickButton(page, '发帖');
    await page.getByRole('textbox', { name: '标题' }).fill('地铁上写的');
    await noteEditor(page).click();
    await choose(page, '图片', [await photo('门.jpg', 'gray'), await photo('窗.jpg', 'blue')]);
    await choose(page, '音频', { name: '讲解.wav', mimeType: 'audio/wav', buffer: LONG_RECORDING });
    await page.keyboard.press('Control+S');
    await page.getByText('草稿已保存').waitFor();
    await clickButton(page, '发布');
    await clickButton(page, '卦例');
    await clickButton(page, '发布');
    await page.getByText('发布成功').waitFor();

    await clickButton(page, '地铁上写的');
    const secondImage = page.getByRole('button', { name: '查看图片' }).last().locator('img');
    await expect
      .poll(() => secondImage.evaluate((image: HTMLImageElement) => image.naturalWidth))
      .toBeGreaterThan(0);
    await page.getByRole('textbox', { name: '评论' }).fill('也在地铁上读');
    await page.keyboard.press('Enter');
    await page.getByText('评论成功').waitFor();
    await page.getByRole('heading', { name: '评论 1' }).waitFor();
    const comment = page.getByRole('article').filter({ hasText: '也在地铁上读' }).last();
    await comment.getByRole('button', { name: '更多' }).click();
    await clickButton(page, '删除评论');
    await clickButton(page, '删除');
    await page.getByText('评论已删除').waitFor();
    await goBack(page);
    expect(await page.getByRole('button', { name: '地铁上写的' }).count()).toBe(1);

    await clickButton(page, '首页');
    await clickButton(page, /^Ai/);
    await page.getByRole('textbox', { name: '问题' }).fill('今天宜读书吗？');
    await clickButton(page, '发送');
    await page.getByRole('article', { name: 'AI 助手' }).getByText('这里是试用服务').waitFor();
  },
);

testInChromium(
  'a leading image that failed to load has a placeholder, which retries it',
  async () => {
    const writer = await openSignedIn();
    await clickButton(writer, '社区');
    await clickButton(writer, '发帖');
    await writer.getByRole('textbox', { name: '标题' }).fill('图在前');
    await noteEditor(writer).click();
    await choose(writer, '图片', await photo('门.jpg', 'gray'));
    await clickButton(writer, '发布');
    await clickButton(writer, '卦例');
    await clickButton(writer, '发布');
    await writer.getByText('发布成功').waitFor();

    const reader = await openThroughProxy();
    proxy.failRequests('cut', /post.*assets/);
    await clickButton(reader, '社区');
    await clickButton(reader, '图在前');
    const missing = reader.getByRole('button', { name: '图片无法显示，点击重试' });
    await missing.waitFor();
    proxy.failRequests();
    await missing.click();
    await missing.waitFor({ state: 'detached' });
    const image = reader.getByRole('article').locator('img').first();
    await expect
      .poll(() => image.evaluate((one: HTMLImageElement) => one.naturalWidth))
      .toBeGreaterThan(0);
  },
);
