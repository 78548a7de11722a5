import { provideBrowser } from '../browsers.mjs';
import { openSlowedWindow } from '../page_times';
import { Windows } from '../trial/windows';

/** What is tapped most inside pages: for the way to each page, taps there that can be taken again and again. */
const TAPS = {
  '万年历 › 黄历': '前一天 后一天',
  '万年历 › 道历': '上个月 下个月',
  '万年历 › 选择日期时间': '阴历 干支 阳历',
  '我的 › 学习记录 › 问命': '2010年 2020年 2024年 笔记 排盘',
  '我的 › 学习记录 › 问紫微': '26-35岁 36-45岁 四化 飞星 三合',
  '工具 › 七政四余 › 排盘': '减一年 加一年 化曜 四柱',
  社区: '命理 推荐',
};
const SLOWED = 4;
const AIM_MS = 200;
const TRIES = 4;

/** How long taps inside pages take until their answer is painted, each at its best. */
export async function report() {
  const missing = provideBrowser('Chromium');
  if (missing) return console.log(missing);
  const windows = await Windows.start();
  const page = await openSlowedWindow(windows, SLOWED);
  console.log(`  milliseconds on a processor slowed ${SLOWED} times; aim ${AIM_MS}`);
  for (const [way, names] of Object.entries(TAPS)) {
    const taps = names.split(' ');
    const times = await page.evaluate(timeTaps, { way: way.split(' › '), taps, tries: TRIES });
    const texts = taps.map((tap, i) => `${tap} ${times[i]}${times[i] > AIM_MS ? '!' : ''}`);
    console.log(`  ${way}: ${texts.join(', ')}`);
  }
  await windows.stop();
}

/** Runs in the window. */
async function timeTaps({ way, taps, tries }: { way: string[]; taps: string[]; tries: number }) {
  const { walker } = window;
  for (const name of way) await walker.open(name);
  const best = taps.map(() => Infinity);
  for (let i = 0; i < tries * taps.length; i++) {
    const tap = i % taps.length;
    best[tap] = Math.min(best[tap], Math.round(await walker.tap(taps[tap])));
  }
  while (await walker.depth()) await walker.back();
  return best;
}
