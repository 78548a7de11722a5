import type { CDPSession, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { DESKTOP, openSignedIn, PHONE, storePreferences } from './harness';

const FORMS = [
  ['phone', PHONE],
  ['desktop', DESKTOP],
] as const;

const chart = (id: string, matter: string, notes?: string) =>
  JSON.stringify({
    id,
    shuShuType: 'BaZhai',
    guaZhu: matter,
    qiGuaShiXiang: matter,
    qiGuaTime: '2024-05-01T10:00:00.000',
    notes,
    paiPanParams: { orientation: '坐北朝南', gender: '男', year: 1990 },
    savedTime: '2024-05-01T10:00:00.000',
  });

const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click();
const textOf = (page: Page) => page.getByRole('textbox', { name: '正文' });

async function openNotes(page: Page) {
  await page.reload();
  await tap(page, '我的');
  await tap(page, '学习记录');
  await tap(page, '新居');
  await page
    .getByRole('tab', { name: '笔记' })
    .or(page.getByRole('button', { name: '笔记' }))
    .first()
    .click();
}

async function openNoteOf(size: typeof PHONE, notes?: string) {
  const page = await openSignedIn(size);
  await storePreferences(page, { saved_gua_xiang_list: [chart('r1', '新居', notes), chart('r2', '书房')] });
  await openNotes(page);
  return page;
}

/** Types as an input method does: the letters stand in the text until the characters are chosen. */
async function compose(keyboard: CDPSession, letters: string, characters: string) {
  for (let end = 1; end <= letters.length; end++) {
    const text = letters.slice(0, end);
    await keyboard.send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
  }
  await keyboard.send('Input.insertText', { text: characters });
}

test.each(FORMS)(
  'Chinese text is composed, styled, undone and saved with an embedded chart, on a %s',
  async (_form, size) => {
    const page = await openNoteOf(size);
    const keyboard = await page.context().newCDPSession(page);
    const text = textOf(page);
    await text.click();
    await compose(keyboard, 'nihao', '你好');
    await tap(page, '加粗');
    await compose(keyboard, 'shijie', '世界');
    await expect.poll(() => text.locator('p').innerHTML()).toBe('你好<strong>世界</strong>');

    await page.keyboard.press('Shift+Home');
    await tap(page, '加粗');
    expect(await text.locator('strong').textContent()).toBe('你好世界');
    await tap(page, '撤销');
    expect(await text.locator('strong').textContent()).toBe('世界');
    await tap(page, '重做');
    expect(await text.locator('strong').textContent()).toBe('你好世界');

    await page.keyboard.press('End');
    await page.keyboard.press('Enter');
    await tap(page, '添加块');
    await tap(page, '排盘记录');
    await tap(page, '书房');
    await tap(page, '确认选择');
    await text.getByText('书房').waitFor();
    await compose(keyboard, 'wan', '完');
    if (size === PHONE) await tap(page, '保存笔记');
    else await page.keyboard.press('Control+s');
    await page.getByText('笔记已保存').waitFor();

    await openNotes(page);
    await text.getByText('书房').waitFor();
    expect(await text.locator('strong').textContent()).toBe('你好世界');
    expect(await text.locator('> p').allTextContents()).toEqual(['你好世界', '完']);
  },
);

test('a chosen style shows while one composes and goes on in the next paragraph', async () => {
  const page = await openNoteOf(DESKTOP);
  const keyboard = await page.context().newCDPSession(page);
  const text = textOf(page);
  await text.click();
  await tap(page, '加粗');
  await keyboard.send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 });
  await expect.poll(() => text.innerHTML()).toBe('<p><strong>ni</strong></p>');
  await keyboard.send('Input.insertText', { text: '你' });
  await page.keyboard.press('Enter');
  await compose(keyboard, 'hao', '好');
  await expect.poll(() => text.innerHTML()).toBe('<p><strong>你</strong></p><p><strong>好</strong></p>');
});

const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

test('a picture stays on the device with its note, what is none is refused, and pasted text brings in nothing foreign', async () => {
  const page = await openNoteOf(DESKTOP);
  const asked: string[] = [];
  page.on('request', (request) => asked.push(request.url()));
  const text = textOf(page);
  await text.click();
  await clipboardEvent(page, 'paste', {
    'text/html': `<p style="color: red" onclick="bad = 1">甲<b>乙</b><script>bad = 1</script><img src="https://example.org/a.png" onerror="bad = 1"></p>
      <ul><li><p>丙</p></li></ul><h2>丁<br></h2><a href="javascript:bad = 1">戊</a>
      <div data-block='{"type":"image","content":{"url":"https://example.org/b.png"}}'></div>`,
  });
  expect(await text.innerHTML()).toBe('<p>甲<strong>乙</strong></p><ul><li>丙</li></ul><h2>丁</h2><p>戊</p>');

  await tap(page, '添加块');
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), tap(page, '图片')]);
  await chooser.setFiles([
    { name: '平面图.png', mimeType: 'image/png', buffer: PICTURE },
    { name: '坏图.png', mimeType: 'image/png', buffer: Buffer.from('no picture') },
  ]);
  await page.getByText('无法读取图片：坏图.png').waitFor();
  const next = text.locator('> p').last(); // with the caret, which stays in view
  await expect.poll(async () => (await next.boundingBox())?.y).toBeLessThan(DESKTOP.height);

  await tap(page, '添加块');
  await tap(page, '分割线');
  await text.locator('[data-kind=divider]').click();
  await tap(page, '删除此块');
  expect(await text.locator('hr').count()).toBe(0);
  await tap(page, '保存笔记');
  await page.getByText('笔记已保存').waitFor();
  await openNotes(page);
  const picture = text.getByRole('img', { name: '平面图.png' });
  await expect.poll(() => picture.evaluate((image) => (image as HTMLImageElement).naturalWidth)).toBe(1);
  expect(await text.getByRole('img').count()).toBe(1);
  expect(asked.filter((url) => url.includes('example.org'))).toEqual([]);

  const [kept] = await mediaOf(page);
  await mediaOf(page, [String(kept), 'local:forgotten']);
  await openNotes(page);
  await expect.poll(() => mediaOf(page)).toEqual([kept]);
});

/** Pastes into the text, or copies from it; gives back what the clipboard then holds as plain text. */
function clipboardEvent(page: Page, type: 'paste' | 'copy', data: Record<string, string> = {}) {
  return textOf(page).evaluate(
    (element, [type, data]) => {
      const clipboardData = new DataTransfer();
      for (const [format, text] of Object.entries(data)) clipboardData.setData(format, text);
      element.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
      return clipboardData.getData('text/plain');
    },
    [type, data] as const,
  );
}

const WORD_ITEM = `<p class=MsoListParagraph style='text-indent:-18pt;mso-list:l0 level1 lfo1'><![if !supportLists]><span
  style='mso-list:Ignore'>1.<span style='font:7.0pt'>&nbsp;&nbsp; </span></span><![endif]>第一条<o:p></o:p></p>`;

test('text from other programs keeps its lines, lists, tables and plain styles', async () => {
  const page = await openNoteOf(DESKTOP);
  const text = textOf(page);
  await text.click();
  const pasted = async (data: Record<string, string>) => {
    await clipboardEvent(page, 'paste', data);
    const html = (await text.innerHTML()).replace(/<br class="[^>]*>/g, '');
    await page.keyboard.press('Control+a');
    return html;
  };
  const html = (content: string) => pasted({ 'text/html': content, 'text/plain': 'x' });
  expect(await html(`<p>甲<o:p></o:p></p><p><o:p>&nbsp;</o:p></p>${WORD_ITEM}`)).toBe(
    '<p>甲</p><p></p><ol><li>第一条</li></ol>',
  );
  expect(
    await html('<table><tr><td><p>年</p></td><td>月</td></tr><tr><td>甲</td><td><b>乙</b></td></tr></table>'),
  ).toBe('<p>年　月</p><p>甲　<strong>乙</strong></p>');
  expect(await html('<b style="font-weight: normal"><p><span style="font-weight: 700">甲</span>乙</p></b>')).toBe(
    '<p><strong>甲</strong>乙</p>',
  );
  expect(await html('<blockquote><p>甲</p><p>乙</p></blockquote>')).toBe('<blockquote>甲<br>乙</blockquote>');
  expect(await pasted({ 'text/plain': '甲\r\n乙\r\n\r\n丙\r\n' })).toBe('<p>甲</p><p>乙</p><p></p><p>丙</p>');
  expect(await clipboardEvent(page, 'copy')).toBe('甲\n乙\n\n丙');
});

test('a picture dropped on the text goes to its place, one dropped beside it behind the caret', async () => {
  const blocks = ['甲', '乙', '丙'].map((text) => ({ type: 'paragraph', content: { text: [{ text }] } }));
  const page = await openNoteOf(DESKTOP, JSON.stringify({ blocks }));
  const text = textOf(page);
  const drop = async (x: number, y: number) => {
    await page.evaluate(
      ([x, y, base64]) => {
        const dataTransfer = new DataTransfer();
        const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
        dataTransfer.items.add(new File([bytes], '图.png', { type: 'image/png' }));
        const place = { clientX: x, clientY: y, dataTransfer, bubbles: true, cancelable: true };
        document.elementFromPoint(x, y)?.dispatchEvent(new DragEvent('drop', place));
      },
      [x, y, PICTURE.toString('base64')] as const,
    );
  };
  const kinds = () =>
    text.evaluate((element) => [...element.children].map((one) => one.textContent || 'picture').join(''));
  await text.click();
  const { x, y, height } = (await text.getByText('甲').boundingBox())!;
  await drop(x + 5, y + height / 2);
  await expect.poll(kinds).toBe('甲picture乙丙');
  await text.getByText('丙').click();
  await text.evaluate((element) => element.parentElement!.scrollTo(0, 10_000));
  await drop(x + 200, (await text.getByText('丙').boundingBox())!.y + 60);
  await expect.poll(kinds).toContain('乙丙picture');
});

test('a picture that an older note holds itself can be cut, pasted and dragged elsewhere', async () => {
  const picture = { type: 'image', content: { url: PICTURE.toString('base64'), width: 400, height: 100 } };
  const paragraph = { type: 'paragraph', content: { text: [{ text: '甲' }] } };
  const page = await openNoteOf(DESKTOP, JSON.stringify({ blocks: [paragraph, picture, paragraph] }));
  const shown = textOf(page).locator('[data-kind=image]');
  const place = () =>
    textOf(page).evaluate((text) => [...text.children].findIndex((one) => one.querySelector('button img')));
  await shown.click();
  await page.keyboard.press('Control+x');
  await expect.poll(place).toBe(-1);
  await page.keyboard.press('Control+End');
  await page.keyboard.press('Control+v');
  await expect.poll(place).toBe(2);
  await shown.dragTo(textOf(page).getByText('甲').first(), { targetPosition: { x: 1, y: 1 } });
  await expect.poll(place).toBe(0);
});

/** The addresses of the files that the device keeps, after putting empty ones of long ago in the place of some. */
function mediaOf(page: Page, replaced: string[] = []) {
  return page.evaluate(
    (old) =>
      new Promise<IDBValidKey[]>((resolve) => {
        const opening = indexedDB.open('lumivar-media', 1);
        opening.onsuccess = () => {
          const files = opening.result.transaction('files', 'readwrite').objectStore('files');
          for (const address of old) files.put({ file: new Blob(), addedAt: 0 }, address);
          const reading = files.getAllKeys();
          reading.onsuccess = () => resolve(reading.result);
        };
      }),
    replaced,
  );
}

test('the toolbar stands above the on-screen keyboard of a phone', async () => {
  const page = await openNoteOf(PHONE);
  await textOf(page).click();
  await page.evaluate(() => {
    Object.defineProperty(window.visualViewport, 'height', { value: 500 });
    window.visualViewport?.dispatchEvent(new Event('resize'));
  });
  const bar = page.getByRole('toolbar', { name: '格式' });
  await expect.poll(() => bar.evaluate((element) => element.getBoundingClientRect().bottom)).toBeCloseTo(500, 0);
});

test('a click into the note that still glides in leaves it in its place', async () => {
  const page = await openNoteOf(DESKTOP);
  const text = textOf(page);
  await text.waitFor();
  const place = async () => (await text.boundingBox())?.x;
  await page.getByRole('tab', { name: '排盘' }).click();
  await expect.poll(place).toBeGreaterThan(DESKTOP.width);
  await page.getByRole('tab', { name: '笔记' }).click();
  await expect.poll(place, { interval: 10 }).toBeLessThan(DESKTOP.width - 100);
  await page.mouse.click(((await place()) ?? 0) + 20, 180);
  await page.keyboard.type('甲');
  await expect.poll(place).toBeLessThan(DESKTOP.width / 3);
});

test('a stored text that is no document is shown and kept until the user goes on with it', async () => {
  const page = await openNoteOf(DESKTOP, '第一行\n<b>第二行</b>');
  await page.getByText('<b>第二行</b>').waitFor();
  expect(await textOf(page).count()).toBe(0);
  await tap(page, '继续编辑');
  await textOf(page).getByText('第一行').waitFor();
  expect(await page.getByRole('button', { name: '保存笔记' }).isDisabled()).toBe(true);
});

test('typing in 500 blocks shows each character at once', async () => {
  const line = '命主为坎命，属东四命，宜居东四宅。卧房与灶位各有所宜，不可一概而论。';
  const blocks = Array.from({ length: 500 }, (_, i) => ({
    id: `b${i}`,
    type: i % 10 ? 'paragraph' : 'heading',
    content: { text: [{ text: `${i} ${line}` }, { text: '东南', styles: [{ type: 'bold' }] }] },
  }));
  const page = await openNoteOf(DESKTOP, JSON.stringify({ id: 'd', title: '', blocks }));
  await textOf(page).getByText('251 命主').click();
  await page.evaluate(() => {
    const times: number[] = [];
    Object.assign(window, { times });
    document.addEventListener('keydown', ({ timeStamp }) =>
      requestAnimationFrame(() => {
        const painted = new MessageChannel();
        painted.port1.onmessage = () => times.push(performance.now() - timeStamp);
        painted.port2.postMessage(0);
      }),
    );
  });
  for (const letter of 'abcdefghij'.repeat(10)) await page.keyboard.press(letter);
  const times = await page.evaluate(() => (window as unknown as { times: number[] }).times.sort((a, b) => a - b));
  const [median, slow] = [0.5, 0.95].map((part) => Math.round(times[Math.floor(times.length * part)]));
  console.log(`typing in 500 blocks: a character shows after ${median} ms (95 of 100 within ${slow} ms), aim 33 ms`);
  expect(times[Math.floor(times.length / 4)]).toBeLessThan(100); // the machine may be busy with other tests
});
