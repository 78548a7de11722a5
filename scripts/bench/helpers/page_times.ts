import type { Page } from 'playwright-core';
import { installPageDriver } from '../../test_kit/page_driver';
import { PHONE, type TestBrowser } from '../../test_kit/test_browser';
import { type PageRoute, SAMPLE_PREFERENCES } from './page_routes';

/**
 * Milliseconds from the click until the page is painted with its content, for its first and its
 * second opening.
 */
export interface PageTimes {
  first: number;
  again: number;
}

/**
 * Measures the `wanted` pages in a new window with a throttled CPU. Opens other pages only on the
 * way to them. If a page can't be opened, prints the error and omits its times.
 */
export async function timePages(
  browser: TestBrowser,
  routes: PageRoute[],
  wanted: Set<PageRoute>,
  cpuSlowdown: number,
) {
  const page = await openThrottledPage(browser, cpuSlowdown);
  const times = new Map<PageRoute, PageTimes>();

  async function visit(route: PageRoute) {
    const isWanted = wanted.has(route);
    if (!isWanted && !leadsTo(route, wanted)) return;
    const depth = await page.evaluate(() => window.pageDriver.depth());
    try {
      const opened = await open(page, route, isWanted);
      if (isWanted) times.set(route, opened);
      for (const next of route.pages) await visit(next);
    } catch (error) {
      console.log(`  ${route.name}: ${(error as Error).message.split('\n')[0]}`);
    }
    await page.evaluate(async (wanted) => {
      while ((await window.pageDriver.depth()) > wanted) await window.pageDriver.back();
    }, depth);
  }

  for (const route of routes) await visit(route);
  await page.context().close();
  return times;
}

const leadsTo = ({ pages }: PageRoute, wanted: Set<PageRoute>): boolean =>
  pages.some((page) => wanted.has(page) || leadsTo(page, wanted));

/** Opens a phone-sized window with a throttled CPU, and waits until the home page is idle. */
export async function openThrottledPage(browser: TestBrowser, cpuSlowdown: number): Promise<Page> {
  const page = await browser.openSignedIn(PHONE, undefined, SAMPLE_PREFERENCES);
  // Sliding pages are painted as soon, but take time to settle.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.addInitScript(installPageDriver);
  await page.reload();
  await page.evaluate(async () => {
    await window.pageDriver.open('易学基础');
    await window.pageDriver.click('收藏'); // creates a bookmark folder, which is a page, too
    await window.pageDriver.back();
  });
  await page.reload();
  // The code of all pages is preloaded while the browser is idle.
  await page.waitForLoadState('networkidle');
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: cpuSlowdown });
  return page;
}

const open = (page: Page, { clicks }: PageRoute, twice: boolean): Promise<PageTimes> =>
  page.evaluate(
    async ([names, twice]) => {
      const open = async () => {
        for (const name of names.slice(0, -1)) await window.pageDriver.click(name);
        return window.pageDriver.open(names.at(-1)!);
      };
      const first = await open();
      if (!twice) return { first, again: first };
      await window.pageDriver.back();
      return { first, again: await open() };
    },
    [clicks, twice] as const,
  );
