import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { startServer } from '../server/serving';
import { findBrowser } from './browsers.mjs';
import { installWalker } from './walker';

/** What to tap for a page, from the first page on; some of it only shows the next button. */
type Way = readonly string[];

/** What the browser keeps of somebody who has signed in. */
type Device = Awaited<ReturnType<BrowserContext['storageState']>>;

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, locale: 'zh-CN', timezoneId: 'Asia/Shanghai' };
const ALIKE = 12;
/** Whatever has led nowhere new so often is left alone on other pages. */
const ENOUGH = 2;
/** What lies further away is opened, but nothing from there. */
const LONGEST = 2;
/** So long the first page is looked at, while the code of others comes. */
const REST_MS = 5000;

export async function openApplication() {
  const dataFolder = mkdtempSync(join(tmpdir(), 'lumivar-pages-'));
  const printed: string[] = [];
  const settings = { port: 0, dataFolder, webFolder: 'dist/web', hosts: {} };
  const server = await startServer(settings, (line) => printed.push(line));
  const browser = await chromium.launch({ executablePath: findBrowser('Chromium'), args: ['--disable-gpu'] });

  async function open(device?: Device) {
    const context = await browser.newContext({ ...PHONE, storageState: device, serviceWorkers: 'block' });
    await context.addInitScript('window.__name = (step) => step'); // what tsx wraps named functions in
    await context.addInitScript(installWalker, ALIKE);
    const page = await context.newPage();
    await page.goto(server.url);
    return page;
  }

  async function signIn(): Promise<Device> {
    const page = await open();
    await page.getByRole('button', { name: '同意', exact: true }).click();
    await page.getByLabel('手机号').fill('13900000001');
    await page.getByLabel('已阅读并同意').check();
    await page.getByRole('button', { name: '获取验证码' }).click();
    await page.getByText(/秒后重试/).waitFor();
    await page.getByLabel('验证码').fill(printed.at(-1)!.match(/\d{6}$/)![0]);
    await page.getByRole('button', { name: '立即登录' }).click();
    await page.locator('[data-shell] main').first().waitFor();
    const device = await page.context().storageState({ indexedDB: true });
    await page.context().close();
    return device;
  }

  const device = await signIn();
  return {
    /** A window of the same user as new, in which the first page has come to rest. */
    async openWindow(): Promise<Page> {
      const page = await open(device);
      await page.locator('[data-shell] main').first().waitFor();
      await page.waitForTimeout(REST_MS);
      return page;
    },
    async close() {
      await browser.close();
      await server.stop();
      rmSync(dataFolder, { recursive: true, force: true });
    },
  };
}

type Application = Awaited<ReturnType<typeof openApplication>>;

/** Taps whatever can be tapped, and gives a way to each page by its title. */
export async function findPages({ openWindow }: Application): Promise<Map<string, Way>> {
  const found = new Map<string, Way>([['首页', []]]);
  const inVain = new Map<string, number>();
  let page = await openWindow();

  /** False when the page doesn't stay. */
  async function goTo(title: string, way: Way) {
    const follow = () =>
      page.evaluate(async (names) => {
        if (!(await window.walker.home())) return '';
        for (const name of names) await window.walker.tap(name);
        return window.walker.title();
      }, way);
    const isThere = async () => (await follow().catch(() => '')) === title.split(' › ')[0];
    if (await isThere()) return true;
    await page.context().close(); // what was tapped before may hide the way
    page = await openWindow();
    return isThere();
  }

  for (const [title, way] of found) {
    if (way.length > LONGEST) continue;
    const shownBy = new Map<string, Way>();
    const tried = new Set(['返回', '关闭', '取消']);
    let last: Way = [];
    let isThere = await goTo(title, way);
    while (isThere) {
      const buttons = await page.evaluate(() => window.walker.buttons());
      for (const { name } of buttons) if (!shownBy.has(name)) shownBy.set(name, last);
      const button = buttons.find(({ name, look }) => !tried.has(name) && (inVain.get(name + look) ?? 0) < ENOUGH);
      if (!button) break;
      const { name, look } = button;
      tried.add(name);
      const opened = await page.evaluate((button) => window.walker.tap(button), name);
      const taps = [...shownBy.get(name)!, name];
      const [ownTitle] = title.split(' › ');
      const isNamesake = opened?.title === ownTitle; // as a chart has the title of its form
      const pageTitle = isNamesake ? `${ownTitle} › ${name}` : opened?.title;
      if (pageTitle && !found.has(pageTitle)) found.set(pageTitle, [...way, ...taps]);
      else inVain.set(name + look, (inVain.get(name + look) ?? 0) + 1);
      if (!opened) last = taps;
      else if (!(await page.evaluate(() => window.walker.back()).catch(() => false))) {
        isThere = await goTo(title, way);
        last = [];
      }
    }
  }
  await page.context().close();
  found.delete('首页');
  return found;
}

/** Milliseconds from the tap that opens each page until it was painted: for the first time, and again. */
export async function timePages({ openWindow }: Application, ways: Iterable<Way>, slowed: number) {
  let page = await openSlowed();

  async function openSlowed() {
    const page = await openWindow();
    const devtools = await page.context().newCDPSession(page);
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: slowed });
    return page;
  }

  const time = (way: Way) =>
    page
      .evaluate(async (names) => {
        const rest = () => new Promise((resolve) => setTimeout(resolve, 500));
        const open = async (name: string) => {
          await rest();
          return (await window.walker.tap(name))?.ms ?? Number.NaN;
        };
        await window.walker.home();
        for (const name of names.slice(0, -1)) await open(name);
        const first = await open(names.at(-1)!);
        await rest();
        await window.walker.back();
        return [first, await open(names.at(-1)!)];
      }, way)
      .catch(() => [Number.NaN, Number.NaN]);

  const times: number[][] = [];
  for (const way of ways) {
    let both = await time(way);
    if (both.some(Number.isNaN)) {
      await page.context().close(); // what was tapped before may hide the way
      page = await openSlowed();
      both = await time(way);
    }
    times.push(both);
  }
  await page.context().close();
  return times;
}
