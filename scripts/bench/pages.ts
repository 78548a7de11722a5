import { availableParallelism, loadavg } from 'node:os';
import { ensureBrowser } from '../test_kit/browsers.mjs';
import { TestBrowser } from '../test_kit/test_browser';
import { type PageRoute, pageRoutes } from './helpers/page_routes';
import { type Times, timePages } from './helpers/page_times';

/** Maximum milliseconds for the first and the second opening of a page, by CPU slowdown. */
const TARGETS: [cpuSlowdown: number, first: number, again: number][] = [
  [1, 100, 50],
  [4, 400, 200],
];
/** Number of tries for a page that is too slow, since other programs use the CPU, too. Its best times count. */
const TRIES = 2;

/** Prints how long each page takes from the click until it is painted, with slow pages first. */
export async function report() {
  const missing = ensureBrowser('Chromium');
  if (missing) return console.log(missing);
  const routes = pageRoutes();
  console.log(`  opens ${flattenRoutes(routes).length} pages, which takes minutes`);
  const browser = await TestBrowser.start();
  const columns = await Promise.all(TARGETS.map((target) => bestTimes(browser, routes, target)));
  await browser.stop();

  const rows = flattenRoutes(routes).map(({ name }) => {
    const cells = TARGETS.flatMap(([, ...targets], i) =>
      targets.map((target, j) => cell(columns[i].get(name)?.[j], target)),
    );
    return { name, cells, isSlow: cells.some((text) => text.endsWith('!')) };
  });
  const slow = rows.filter(({ isSlow }) => isSlow);
  console.log('   first  again   first  again, slowed four times');
  console.log(
    `   ${TARGETS.flatMap(([, ...targets]) => targets.map((target) => `≤ ${target}`.padStart(5))).join('  ')}   ms`,
  );
  for (const { name, cells } of [...slow, ...rows.filter((row) => !row.isSlow)]) {
    console.log(`  ${cells.join(' ')}   ${name}`);
  }
  console.log(`  ${slow.length} of ${rows.length} pages take too long`);
  const programs = Math.round(loadavg()[0]);
  if (programs > availableParallelism()) {
    console.log(`  The machine was busy with ${programs} programs at once: try again`);
  }
}

async function bestTimes(
  browser: TestBrowser,
  routes: PageRoute[],
  [cpuSlowdown, ...targets]: (typeof TARGETS)[number],
) {
  const best = new Map<string, Times>();
  let wanted = flattenRoutes(routes);
  for (let tries = 0; tries < TRIES && wanted.length; tries++) {
    const times = await timePages(browser, routes, new Set(wanted), cpuSlowdown);
    for (const [{ name }, taken] of times) {
      const before = best.get(name) ?? [Infinity, Infinity];
      best.set(name, [Math.min(before[0], taken[0]), Math.min(before[1], taken[1])]);
    }
    const isFastEnough = ({ name }: PageRoute) => best.get(name)?.every((ms, i) => ms <= targets[i]);
    wanted = wanted.filter((route) => !isFastEnough(route));
  }
  return best;
}

const flattenRoutes = (routes: PageRoute[]): PageRoute[] =>
  routes.flatMap((route) => [route, ...flattenRoutes(route.pages)]);

const cell = (ms = Number.NaN, target: number) => `${Math.round(ms)}`.padStart(6) + (ms <= target ? ' ' : '!');
