import { ensureBrowser } from '../browsers.mjs';
import { openThrottledPage } from '../page_times';
import { TestBrowser } from '../test_kit/test_browser';

/** What is tapped most inside pages: for the way to each page, taps there that can be taken again and again. */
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

/** How long taps inside pages take until their answer is painted, each at its best. */
export async function report() {
  const missing = ensureBrowser('Chromium');
  if (missing) return console.log(missing);
  const browser = await TestBrowser.start();
  const page = await openThrottledPage(browser, CPU_SLOWDOWN);
  console.log(`  milliseconds on a processor slowed ${CPU_SLOWDOWN} times; aim ${TARGET_MS}`);
  for (const [route, names] of Object.entries(INTERACTIONS)) {
    const clicks = names.split(' ');
    const times = await page.evaluate(timeInteractions, { way: route.split(' › '), taps: clicks, tries: TRIES });
    const texts = clicks.map((tap, i) => `${tap} ${times[i]}${times[i] > TARGET_MS ? '!' : ''}`);
    console.log(`  ${route}: ${texts.join(', ')}`);
  }
  await browser.stop();
}

/** Runs in the window. */
async function timeInteractions({ way: route, taps: clicks, tries }: { way: string[]; taps: string[]; tries: number }) {
  const { pageDriver } = window;
  for (const name of route) await pageDriver.open(name);
  const best = clicks.map(() => Infinity);
  for (let i = 0; i < tries * clicks.length; i++) {
    const tap = i % clicks.length;
    best[tap] = Math.min(best[tap], Math.round(await pageDriver.click(clicks[tap])));
  }
  while (await pageDriver.depth()) await pageDriver.back();
  return best;
}
