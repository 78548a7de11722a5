import type { Page } from 'playwright-core';
import { ensureBrowser } from '../test_kit/browsers.mjs';
import { storedChart, storedPerson } from '../test_kit/fixtures';
import { DESKTOP, TestBrowser } from '../test_kit/test_browser';

const PARAGRAPH = '丙火生于寅月，得令而旺，喜壬水为用。'.repeat(12);
const TARGET_MS = 100;

/** Returns a note of 4 kB, as thorough users write them. */
const noteOf = (id: number) =>
  JSON.stringify({
    blocks: Array.from({ length: 8 }, (_, i) => ({
      id: `${id}-${i}`,
      type: 'paragraph',
      content: { text: [{ text: `${id}：${PARAGRAPH}` }] },
    })),
  });

const preferencesWith = (people: number, charts: number) => ({
  user_characters_list: Array.from({ length: people }, (_, i) =>
    storedPerson(`第${i}位`, '1990-05-06T08:05:00.000'),
  ),
  saved_gua_xiang_list: Array.from({ length: charts }, (_, i) =>
    storedChart(`第${i}事`, { notes: noteOf(i) }),
  ),
});

/** Prints the CPU time of startup and of saving with few and many saved charts that have notes. */
export async function report() {
  const missing = ensureBrowser('Chromium');
  if (missing) return console.log(missing);
  const testBrowser = await TestBrowser.start();
  console.log(
    `  milliseconds of CPU time; target for saving ${TARGET_MS}, regardless of the number of charts`,
  );
  console.log('  people  charts   start    save a chart   save a note   another window');
  for (const [people, charts] of [
    [0, 0],
    [20, 50],
    [2000, 5000],
  ]) {
    const page = await testBrowser.openSignedIn(
      DESKTOP,
      undefined,
      preferencesWith(people, charts),
    );
    const times = await timesIn(page, charts);
    console.log(
      `  ${[people, charts, ...times].map((one, i) => `${one}`.padStart([6, 7, 7, 15, 13, 16][i])).join(' ')}`,
    );
    await page.context().close();
  }
  await testBrowser.stop();
}

async function timesIn(page: Page, charts: number) {
  // Migrates data of older versions.
  while ((await countSeparateNotes(page)) < charts) await settle(page);
  const cpuTime = await cpuClockOf(page);
  const starts: number[] = [];
  for (let i = 0; i < 3; i++) {
    await page.reload();
    await page.getByRole('button', { name: '排盘记录' }).waitFor();
    starts.push(await cpuTime());
    await settle(page);
  }
  const otherWindow = await page.context().newPage();
  await otherWindow.goto(page.url());
  await settle(otherWindow);
  const otherCpuTime = await cpuClockOf(otherWindow);

  const click = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  await click('工具');
  await page.getByText('八宅', { exact: true }).click();
  await click('开始分析');
  await settle(page);
  const costOf = async (name: string, message: string) => {
    const before = await Promise.all([cpuTime(), otherCpuTime()]);
    await click(name);
    await page.getByText(message).first().waitFor();
    await settle(page);
    const after = await Promise.all([cpuTime(), otherCpuTime()]);
    return after.map((time, i) => time - before[i]);
  };
  const [chart, otherCost] = await costOf('保存卦象', '卦象保存成功');
  await page.getByRole('tab', { name: '笔记' }).click();
  await page.getByRole('textbox', { name: '正文' }).fill('门在东南');
  await settle(page);
  const [note] = await costOf('保存笔记', '笔记已保存');
  return [Math.min(...starts), chart, note, otherCost].map(Math.round);
}

/** Counts the notes that are stored separately from their charts. */
const countSeparateNotes = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const request = indexedDB.open('lumivar', 1);
        request.onsuccess = () => {
          const store = request.result.transaction('preferences').objectStore('preferences');
          const count = store.count(IDBKeyRange.bound('~note ', '~note \uffff'));
          count.onsuccess = () => {
            request.result.close();
            resolve(count.result);
          };
        };
      }),
  );

const settle = (page: Page) => page.waitForTimeout(3000);

/**
 * Returns a function that reads the CPU time of a window's thread since its page was loaded, in
 * milliseconds.
 */
async function cpuClockOf(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value;
  };
}
