import type { Page } from 'playwright-core';
import { openRecords } from './chart_form';
import { button, goBack } from './harness';

const board = (page: Page) => page.getByRole('region', { name: '卦象' });

/**
 * Returns the names on the board of the open chart, the method by which it was cast, and the lines
 * of each hexagram as they are drawn, from the bottom up: 1 for a whole and 0 for a broken one, ○
 * and × if they move.
 */
export async function readChart(page: Page) {
  await board(page).waitFor();
  const names = await board(page).getByRole('button').allTextContents();
  const method = await page.locator('dt:text-is("方式") + dd').textContent();
  const lines = await board(page)
    .locator('span:empty')
    .evaluateAll((all) =>
      all.map((line) => ({
        sign: (line.closest('[data-moving]') ? '×○' : '01')[Number(line.hasAttribute('data-yang'))],
        top: line.getBoundingClientRect().top,
      })),
    );
  const hexagrams = names.map((_, i) =>
    lines.slice(6 * i, 6 * i + 6).sort((a, b) => b.top - a.top),
  );
  return [...names, method, ...hexagrams.map((six) => six.map(({ sign }) => sign).join(''))].join(
    ' ',
  );
}

/** Leaves the form, opens the saved chart of each matter from the list of records, and reads it. */
export async function readSavedCharts(page: Page, matters: readonly string[]) {
  await openRecords(page);
  const charts: string[] = [];
  for (const matter of matters) {
    await button(page, matter).click();
    charts.push(await readChart(page));
    await goBack(page);
  }
  return charts;
}
