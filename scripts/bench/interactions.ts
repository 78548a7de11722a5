import { ensureBrowser } from '../test_kit/browsers.mjs';
import { TestBrowser } from '../test_kit/test_browser';
import { openThrottledPage } from './helpers/page_times';

/**
 * The most frequent clicks within pages, all of which can be repeated, by the route to their page.
 */
const INTERACTIONS = {
  '万年历 › 黄历': '前一天 后一天',
  '万年历 › 道历': '上个月 下个月',
  '万年历 › 选择日期时间': '阴历 干支 阳历',
  '我的 › 学习记录 › 问命': '2010年 2020年 2024年 笔记 排盘',
  '我的 › 学习记录 › 问紫微': '26-35岁 36-45岁 四化 飞星 三合',
  '工具 › 七政四余 › 排盘': '减一年 加一年 化曜 四柱',
  社区: '命理 推荐',
};
const CPU_SLOWDOWN = 4;
const TARGET_MS = 200;
const TRIES = 4;

/**
 * Prints how long clicks within pages take until the change is painted. The best of several tries
 * counts.
 */
export async function report() {
  const missing = ensureBrowser('Chromium');
  if (missing) return console.log(missing);
  const browser = await TestBrowser.start();
  const page = await openThrottledPage(browser, CPU_SLOWDOWN);
  console.log(`  milliseconds on a CPU slowed ${CPU_SLOWDOWN} times; target ${TARGET_MS}`);
  for (const [route, names] of Object.entries(INTERACTIONS)) {
    const clicks = names.split(' ');
    const times = await page.evaluate(timeInteractions, {
      route: route.split(' › '),
      clicks,
      tries: TRIES,
    });
    const texts = clicks.map((name, i) => `${name} ${times[i]}${times[i] > TARGET_MS ? '!' : ''}`);
    console.log(`  ${route}: ${texts.join(', ')}`);
  }
  await browser.stop();
}

/** Runs in the page. */
async function timeInteractions({
  route,
  clicks,
  tries,
}: {
  route: string[];
  clicks: string[];
  tries: number;
}) {
  const { pageDriver } = window;
  for (const name of route) await pageDriver.open(name);
  const best = clicks.map(() => Infinity);
  for (let i = 0; i < tries * clicks.length; i++) {
    const index = i % clicks.length;
    best[index] = Math.min(best[index], Math.round(await pageDriver.click(clicks[index])));
  }
  while (await pageDriver.depth()) await pageDriver.back();
  return best;
}
