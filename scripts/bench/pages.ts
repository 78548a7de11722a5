import { provideBrowser } from '../browsers.mjs';
import { findPages, openApplication, timePages } from '../page_times';

/** One table of all pages, found by tapping whatever can be tapped: milliseconds from a tap until the page is painted. */
export async function report() {
  const missing = provideBrowser('Chromium');
  if (missing) return console.log(missing);
  const application = await openApplication();
  const pages = await findPages(application);
  const [normal, slowed] = await Promise.all([1, 4].map((slower) => timePages(application, pages.values(), slower)));
  await application.close();
  console.log('  first   aim    again   aim    slowed   aim    again   aim');
  [...pages.keys()].forEach((title, i) => {
    const columns = [
      beside(normal[i][0], 100),
      beside(normal[i][1], 50),
      beside(slowed[i][0], 400),
      beside(slowed[i][1], 200),
    ];
    console.log(`${columns.join('  ')}   ${title}`);
  });
}

const beside = (ms: number, aim: number) =>
  `${Math.round(ms)}`.padStart(6) + `${aim}`.padStart(6) + (ms <= aim ? ' ' : '!');
