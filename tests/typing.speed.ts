import { expect, test } from 'vitest';
import { DESKTOP } from './helpers/harness';
import { noteEditor, openNotesInNewWindow } from './helpers/note_steps';

test('typing in a note of 3000 blocks has no noticeable delay', async () => {
  const line = '命主为坎命，属东四命，宜居东四宅。卧房与灶位各有所宜，不可一概而论。';
  const blocks = Array.from({ length: 3000 }, (_, i) => ({
    id: `b${i}`,
    type: i % 10 ? 'paragraph' : 'heading',
    content: { text: [{ text: `${i} ${line}` }, { text: '东南', styles: [{ type: 'bold' }] }] },
  }));
  const page = await openNotesInNewWindow(DESKTOP, JSON.stringify({ id: 'd', title: '', blocks }));
  await noteEditor(page).getByText('1501 命主').click();
  // CPU time of the page, not wall-clock time.
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const readCpuTime = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value;
  };
  await page.keyboard.press('a');
  const cpuTimes: number[] = [];
  for (const text of ['abcde', 'fghij', 'klmno', 'pqrst']) {
    const before = await readCpuTime();
    for (const character of text) await page.keyboard.press(character);
    cpuTimes.push(((await readCpuTime()) - before) / text.length);
  }
  const cpuTime = Math.round(Math.min(...cpuTimes));
  console.log(`typing in 3000 blocks: ${cpuTime} ms of CPU time per character, target 33 ms`);
  expect(cpuTime).toBeLessThan(100);
});
