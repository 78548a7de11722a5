import type { Page } from 'playwright-core';
import { type PageWay, SHOWN_SAMPLES } from './page_ways';
import { installWalker } from './trial/walker';
import { PHONE, type Windows } from './trial/windows';

/** Milliseconds from a tap until the page is painted with its content: for the first time, and again. */
export type Times = [first: number, again: number];

/**
 * Times the wanted pages in a new window whose processor is slowed, and opens others where they lie on the way. A page
 * that can't be opened has no times, and the reason is printed.
 */
export async function timePages(windows: Windows, ways: PageWay[], wanted: Set<PageWay>, slowed: number) {
  const page = await openSlowedWindow(windows, slowed);
  const times = new Map<PageWay, Times>();

  async function visit(way: PageWay) {
    const isWanted = wanted.has(way);
    if (!isWanted && !leadsTo(way, wanted)) return;
    const depth = await page.evaluate(() => window.walker.depth());
    try {
      const opened = await open(page, way, isWanted);
      if (isWanted) times.set(way, opened);
      for (const next of way.pages) await visit(next);
    } catch (error) {
      console.log(`  ${way.name}: ${(error as Error).message.split('\n')[0]}`);
    }
    await page.evaluate(async (wanted) => {
      while ((await window.walker.depth()) > wanted) await window.walker.back();
    }, depth);
  }

  for (const way of ways) await visit(way);
  await page.context().close();
  return times;
}

const leadsTo = ({ pages }: PageWay, wanted: Set<PageWay>): boolean =>
  pages.some((page) => wanted.has(page) || leadsTo(page, wanted));

/** A phone's window in which the first page has come to rest. */
export async function openSlowedWindow(windows: Windows, slowed: number): Promise<Page> {
  const page = await windows.openSignedIn(PHONE, undefined, SHOWN_SAMPLES);
  await page.emulateMedia({ reducedMotion: 'reduce' }); // what slides is painted as soon, but takes time to come to rest
  await page.addInitScript(installWalker);
  await page.reload();
  await page.evaluate(async () => {
    await window.walker.open('易学基础');
    await window.walker.tap('收藏'); // its folder is a page, too
    await window.walker.back();
  });
  await page.reload();
  await page.waitForLoadState('networkidle'); // the code of all pages comes while nothing else is to be done
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: slowed });
  return page;
}

const open = (page: Page, { taps }: PageWay, twice: boolean): Promise<Times> =>
  page.evaluate(
    async ([names, twice]) => {
      const open = async () => {
        for (const name of names.slice(0, -1)) await window.walker.tap(name);
        return window.walker.open(names.at(-1)!);
      };
      const first = await open();
      if (!twice) return [first, first];
      await window.walker.back();
      return [first, await open()];
    },
    [taps, twice] as const,
  );
