import { availableParallelism, loadavg } from 'node:os';
import { ensureBrowser } from '../test_kit/browsers.mjs';
import { TestBrowser } from '../test_kit/test_browser';
import { type PageRoute, pageRoutes } from './helpers/page_routes';
import { type PageTimes, timePages } from './helpers/page_times';

interface Targets extends PageTimes {
  cpuSlowdown: number;
}

const TARGETS: Targets[] = [
  { cpuSlowdown: 1, first: 100, again: 50 },
  { cpuSlowdown: 4, first: 400, again: 200 },
];
/**
 * Number of tries for a page that is too slow, since other programs use the CPU, too. Its best
 * times count.
 */
const TRIES = 2;

/** Prints how long each page takes from the click until it is painted, with slow pages first. */
export async function report() {
  const missing = ensureBrowser('Chromium');
  if (missing) return console.log(missing);
  const routes = pageRoutes();
  console.log(`  opens ${flattenRoutes(routes).length} pages, which takes minutes`);
  const browser = await TestBrowser.start();
  const results = await Promise.all(TARGETS.map((targets) => bestTimes(browser, routes, targets)));
  await browser.stop();

  const rows = flattenRoutes(routes).map(({ name }) => {
    const cells: string[] = [];
    for (const [i, { first, again }] of TARGETS.entries()) {
      const times = results[i].get(name);
      cells.push(cell(times?.first, first), cell(times?.again, again));
    }
    return { name, cells, isSlow: cells.some((text) => text.endsWith('!')) };
  });
  const slow = rows.filter(({ isSlow }) => isSlow);
  console.log('   first  again   first  again, slowed four times');
  const targets = TARGETS.flatMap(({ first, again }) => [first, again]);
  console.log(`   ${targets.map((target) => `≤ ${target}`.padStart(5)).join('  ')}   ms`);
  for (const { name, cells } of [...slow, ...rows.filter((row) => !row.isSlow)]) {
    console.log(`  ${cells.join(' ')}   ${name}`);
  }
  console.log(`  ${slow.length} of ${rows.length} pages take too long`);
  const programs = Math.round(loadavg()[0]);
  if (programs > availableParallelism()) {
    console.log(`  The machine was busy with ${programs} programs at once: try again`);
  }
}

async function bestTimes(browser: TestBrowser, routes: PageRoute[], targets: Targets) {
  const best = new Map<string, PageTimes>();
  let wanted = flattenRoutes(routes);
  for (let tries = 0; tries < TRIES && wanted.length; tries++) {
    const times = await timePages(browser, routes, new Set(wanted), targets.cpuSlowdown);
    for (const [{ name }, taken] of times) {
      const before = best.get(name) ?? taken;
      best.set(name, {
        first: Math.min(before.first, taken.first),
        again: Math.min(before.again, taken.again),
      });
    }
    wanted = wanted.filter(({ name }) => {
      const reached = best.get(name);
      return !reached || reached.first > targets.first || reached.again > targets.again;
    });
  }
  return best;
}

const flattenRoutes = (routes: PageRoute[]): PageRoute[] =>
  routes.flatMap((route) => [route, ...flattenRoutes(route.pages)]);

const cell = (ms = Number.NaN, target: number) =>
  `${Math.round(ms)}`.padStart(6) + (ms <= target ? ' ' : '!');
