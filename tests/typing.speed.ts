import { expect, test } from 'vitest';
import { DESKTOP } from './harness';
import { noteEditor, openNoteOf } from './note_steps';

test('typing in 3000 blocks shows each character at once', async () => {
  const line = '命主为坎命，属东四命，宜居东四宅。卧房与灶位各有所宜，不可一概而论。';
  const blocks = Array.from({ length: 3000 }, (_, i) => ({
    id: `b${i}`,
    type: i % 10 ? 'paragraph' : 'heading',
    content: { text: [{ text: `${i} ${line}` }, { text: '东南', styles: [{ type: 'bold' }] }] },
  }));
  const page = await openNoteOf(DESKTOP, JSON.stringify({ id: 'd', title: '', blocks }));
  await noteEditor(page).getByText('1501 命主').click();
  // The work of the page, not the time that passes.
  const browser = await page.context().newCDPSession(page);
  await browser.send('Performance.enable', { timeDomain: 'threadTicks' });
  const workOf = async () => {
    const { metrics } = await browser.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value;
  };
  await page.keyboard.press('a');
  const works: number[] = [];
  for (const letters of ['abcde', 'fghij', 'klmno', 'pqrst']) {
    const before = await workOf();
    for (const letter of letters) await page.keyboard.press(letter);
    works.push(((await workOf()) - before) / letters.length);
  }
  const work = Math.round(Math.min(...works));
  console.log(`typing in 3000 blocks: ${work} ms of work for a character, aim 33 ms`);
  expect(work).toBeLessThan(100);
});
