import { availableParallelism, loadavg } from 'node:os';
import { provideBrowser } from '../browsers.mjs';
import { type Times, timePages } from '../page_times';
import { type PageWay, pageWays } from '../page_ways';
import { Windows } from '../trial/windows';

/** What a first and a second opening may take, in milliseconds, by how much the processor is slowed. */
const AIMS: [slowed: number, first: number, again: number][] = [
  [1, 100, 50],
  [4, 400, 200],
];
/** How often a page may try that took too long: others use the machine, too. Its best times count. */
const TRIES = 2;

/** One table of all pages: how long each takes from the tap to its picture. Those that take too long stand first. */
export async function report() {
  const missing = provideBrowser('Chromium');
  if (missing) return console.log(missing);
  const ways = pageWays();
  console.log(`  opens ${everyPage(ways).length} pages, which takes minutes`);
  const windows = await Windows.start();
  const columns = await Promise.all(AIMS.map((aim) => bestTimes(windows, ways, aim)));
  await windows.stop();

  const rows = everyPage(ways).map(({ name }) => {
    const cells = AIMS.flatMap(([, ...aims], i) => aims.map((aim, j) => cell(columns[i].get(name)?.[j], aim)));
    return { name, cells, isSlow: cells.some((text) => text.endsWith('!')) };
  });
  const slow = rows.filter(({ isSlow }) => isSlow);
  console.log('   first  again   first  again, slowed four times');
  console.log(`   ${AIMS.flatMap(([, ...aims]) => aims.map((aim) => `≤ ${aim}`.padStart(5))).join('  ')}   ms`);
  for (const { name, cells } of [...slow, ...rows.filter((row) => !row.isSlow)])
    console.log(`  ${cells.join(' ')}   ${name}`);
  console.log(`  ${slow.length} of ${rows.length} pages take too long`);
  const programs = Math.round(loadavg()[0]);
  if (programs > availableParallelism())
    console.log(`  The machine was busy with ${programs} programs at once: try again`);
}

async function bestTimes(windows: Windows, ways: PageWay[], [slowed, ...aims]: (typeof AIMS)[number]) {
  const best = new Map<string, Times>();
  let wanted = everyPage(ways);
  for (let tries = 0; tries < TRIES && wanted.length; tries++) {
    const times = await timePages(windows, ways, new Set(wanted), slowed);
    for (const [{ name }, taken] of times) {
      const before = best.get(name) ?? [Infinity, Infinity];
      best.set(name, [Math.min(before[0], taken[0]), Math.min(before[1], taken[1])]);
    }
    wanted = wanted.filter(({ name }) => !best.get(name)?.every((ms, i) => ms <= aims[i]));
  }
  return best;
}

const everyPage = (ways: PageWay[]): PageWay[] => ways.flatMap((way) => [way, ...everyPage(way.pages)]);

const cell = (ms = Number.NaN, aim: number) => `${Math.round(ms)}`.padStart(6) + (ms <= aim ? ' ' : '!');
