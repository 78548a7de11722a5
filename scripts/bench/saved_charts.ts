import type { Page } from 'playwright-core';
import { ensureBrowser } from '../browsers.mjs';
import { storedChart, storedPerson } from '../test_kit/fixtures';
import { DESKTOP, TestBrowser } from '../test_kit/test_browser';

const PARAGRAPH = '丙火生于寅月，得令而旺，喜壬水为用。'.repeat(12);
const TARGET_MS = 100;

/** A note of 4 kB, as somebody writes it who takes cases seriously. */
const noteOf = (id: number) =>
  JSON.stringify({
    blocks: Array.from({ length: 8 }, (_, i) => ({
      id: `${id}-${i}`,
      type: 'paragraph',
      content: { text: [{ text: `${id}：${PARAGRAPH}` }] },
    })),
  });

const deviceWith = (people: number, charts: number) => ({
  user_characters_list: Array.from({ length: people }, (_, i) => storedPerson(`第${i}位`, '1990-05-06T08:05:00.000')),
  saved_gua_xiang_list: Array.from({ length: charts }, (_, i) => storedChart(`第${i}事`, { notes: noteOf(i) })),
});

/** What a start and saving cost the processor, with few and with many saved charts that have notes. */
export async function report() {
  const missing = ensureBrowser('Chromium');
  if (missing) return console.log(missing);
  const windows = await TestBrowser.start();
  console.log(`  milliseconds of processor time; aim for saving ${TARGET_MS}, and the same among many as among few`);
  console.log('  people  charts   start    save a chart   save a note   another window');
  for (const [people, charts] of [
    [0, 0],
    [20, 50],
    [2000, 5000],
  ]) {
    const page = await windows.openSignedIn(DESKTOP, undefined, deviceWith(people, charts));
    const times = await timesIn(page, charts);
    console.log(
      `  ${[people, charts, ...times].map((one, i) => `${one}`.padStart([6, 7, 7, 15, 13, 16][i])).join(' ')}`,
    );
    await page.context().close();
  }
  await windows.stop();
}

async function timesIn(page: Page, charts: number) {
  while ((await notesApart(page)) < charts) await settled(page); // once, what older versions stored is put in order
  const worked = await clockOf(page);
  const starts: number[] = [];
  for (let i = 0; i < 3; i++) {
    await page.reload();
    await page.getByRole('button', { name: '排盘记录' }).waitFor();
    starts.push(await worked());
    await settled(page);
  }
  const other = await page.context().newPage();
  await other.goto(page.url());
  await settled(other);
  const workedElsewhere = await clockOf(other);

  const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  await tap('工具');
  await page.getByText('八宅', { exact: true }).click();
  await tap('开始分析');
  await settled(page);
  const costOf = async (name: string, message: string) => {
    const before = await Promise.all([worked(), workedElsewhere()]);
    await tap(name);
    await page.getByText(message).first().waitFor();
    await settled(page);
    const after = await Promise.all([worked(), workedElsewhere()]);
    return after.map((time, i) => time - before[i]);
  };
  const [chart, elsewhere] = await costOf('保存卦象', '卦象保存成功');
  await page.getByRole('tab', { name: '笔记' }).click();
  await page.getByRole('textbox', { name: '正文' }).fill('门在东南');
  await settled(page);
  const [note] = await costOf('保存笔记', '笔记已保存');
  return [Math.min(...starts), chart, note, elsewhere].map(Math.round);
}

/** How many notes stand by themselves. */
const notesApart = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const opening = indexedDB.open('lumivar', 1);
        opening.onsuccess = () => {
          const table = opening.result.transaction('preferences').objectStore('preferences');
          const counting = table.count(IDBKeyRange.bound('~note ', '~note \uffff'));
          counting.onsuccess = () => {
            opening.result.close();
            resolve(counting.result);
          };
        };
      }),
  );

const settled = (page: Page) => page.waitForTimeout(3000);

/** Tells the milliseconds that a window's thread has worked since its page was loaded. */
async function clockOf(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value;
  };
}
