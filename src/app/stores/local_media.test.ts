import { beforeEach, expect, test, vi } from 'vitest';

/** The files on the device, by their URLs. */
const stored = vi.hoisted(() => new Map<string, { addedAt: number }>());
let isFull = false;

vi.mock('./indexed_db_table', () => ({
  resultOf: (result: unknown) => result,
  IndexedDbTable: class {
    table = {
      put: (file: { addedAt: number }, url: string) => {
        if (isFull) throw new DOMException('', 'QuotaExceededError');
        stored.set(url, file);
      },
      get: (url: string) => stored.get(url),
      getAllKeys: () => [...stored.keys()],
      delete: (url: string) => stored.delete(url),
    };
    run = async (_mode: string, operation: (table: unknown) => unknown) => operation(this.table);
  },
}));
const { localMedia } = await import('./local_media');

beforeEach(() => {
  isFull = false;
  stored.clear();
  vi.stubGlobal('window', new EventTarget());
});

const textIn = async (url: string) => (await localMedia.read(url))?.text();
const image = (text: string) => new Blob([text], { type: 'image/png' });

test('keeps a file that the device has no room for in memory, and stores it once there is room', async () => {
  isFull = true;
  const url = await localMedia.add(image('甲'));
  const note = `{"url":"${url}"},{"url":"local:lost"}`;
  const state = async () => [
    await textIn(url),
    localMedia.isInMemoryOnly(url),
    await localMedia.countMissing(note),
  ];
  expect(await state()).toEqual(['甲', true, 2]);
  isFull = false;
  expect(await localMedia.countMissing(note)).toBe(1);
  expect(await state()).toEqual(['甲', false, 1]);
  expect((await localMedia.read(url))?.type).toBe('image/png');
});

test('lets reads wait for a file that is still being created, and the browser ask before it closes the tab', async () => {
  const asksBeforeClosing = () =>
    !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  let create = (_file: Blob) => {};
  const url = localMedia.addWhenReady(new Promise((resolve) => (create = resolve)));
  const failed = localMedia.addWhenReady(Promise.reject(new TypeError('not an image')));
  const reading = textIn(url);
  expect([await textIn(failed), asksBeforeClosing()]).toEqual([undefined, true]);
  create(image('乙'));
  expect(await reading).toBe('乙');
  expect(asksBeforeClosing()).toBe(false);
});

test('deletes files that no text refers to after a day, unless the page has shown them', async () => {
  const urls = [];
  for (const name of ['used', 'shown', 'new', 'cut', 'old']) {
    urls.push(await localMedia.add(image(name)));
  }
  const [used, shown, recent, cut, old] = urls;
  const DAY = 86_400_000;
  for (const [url, file] of stored) if (url !== recent) file.addedAt -= DAY + 1;
  await localMedia.retain([cut, 'local:lost']);
  expect(await localMedia.objectUrlOf(shown)).toBe(await localMedia.objectUrlOf(shown));
  await localMedia.deleteUnused(async () => ['', `[{"url":"${used}"}]`]);
  expect([...stored.keys()]).toEqual([used, shown, recent, cut]);
  stored.delete(shown); // by the browser
  expect([await textIn(shown), await textIn(old)]).toEqual(['shown', undefined]);
});

test('restores an exported file with its type, unless the device still has it', async () => {
  const dataUrl = `data:audio/mp4;base64,${Buffer.from('丙').toString('base64')}`;
  await localMedia.import('local:a', dataUrl);
  await localMedia.import('local:a', dataUrl.replace('audio', 'video'));
  const file = await localMedia.read('local:a');
  expect([await file?.text(), file?.type]).toEqual(['丙', 'audio/mp4']);
  // These could contain a script.
  for (const type of ['image/SVG+xml', 'image/png,text/html', 'image/png\t']) {
    await localMedia.import(`local:${type}`, dataUrl.replace('audio/mp4', type));
    expect((await localMedia.read(`local:${type}`))?.type).toBe('application/octet-stream');
  }
});
