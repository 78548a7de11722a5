/*
 * Runs `StoredList` on a preference store backed by memory, and compares the entries that views
 * get with the texts that end up in the storage. Each test builds its own list through `listOf`,
 * so nothing carries over between them.
 */
import { expect, test } from 'vitest';
import { MemoryStorage } from './preference_storage';
import { PreferenceStore } from './preferences';
import { StoredList } from './stored_list';

/**
 * The order of the keys matters, since stored texts are compared as strings.
 */
const textOf = (id: string, name: string) => JSON.stringify({ id, name });

async function listOf(texts: string[]) {
  const storage = new MemoryStorage(new Map([['people', texts]]));
  const store = new PreferenceStore();
  await store.load(storage);
  const read = ({ id, name }: Record<string, unknown>) => {
    if (typeof name !== 'string') throw new TypeError('no name');
    return { id: String(id), name };
  };
  const list = new StoredList('people', read, ({ id, name }) => textOf(id, name), store);
  return { list, storage, stored: () => storage.values.get('people') };
}

test('keeps unreadable records in place while others are changed, moved and deleted', async () => {
  const [anna, berta, clara] = ['安', '贝', '卡'].map((name, i) => textOf(`${i}`, name));
  // Unreadable for three different reasons: broken JSON, a record without a name, and JSON that
  // isn't an object.
  const { list, stored } = await listOf(['{', anna, '{"id":5}', berta, 'null', clara]);
  expect([list.entries.map(({ name }) => name), list.unreadableCount]).toEqual([
    ['安', '贝', '卡'],
    3,
  ]);
  const renamed = textOf('2', '卡卡');
  // Moves the last entry to the front under a new name, keeps the first and drops the middle one.
  // The text "null" followed the dropped entry, so it now goes after '安', the nearest kept entry
  // before it, behind the corrupt text already there.
  const change = ([first, , last]: typeof list.entries) => [{ ...last, name: '卡卡' }, first];
  expect(await list.update(change)).toBe(true);
  expect(stored()).toEqual(['{', renamed, anna, '{"id":5}', 'null']);
  expect([list.entries.map(({ name }) => name), list.unreadableCount]).toEqual([['卡卡', '安'], 3]);
});

test('gives a second record with the same ID another one, so that changing one leaves the other', async () => {
  const { list, stored } = await listOf([textOf('1', '安'), textOf('1', '贝'), textOf('1', '卡')]);
  // Suffixes count up from 2 until one is free: the third record finds "1_2" taken and becomes
  // "1_3".
  expect(list.entries.map(({ id }) => id)).toEqual(['1', '1_2', '1_3']);
  await list.update((entries) => entries.filter(({ id }) => id !== '1_2'));
  expect(stored()).toEqual([textOf('1', '安'), textOf('1_3', '卡')]);
});

test('reports a change that the device did not store, and why, until the next one succeeds', async () => {
  const { list, storage } = await listOf([textOf('1', '安')]);
  const { write } = storage;
  const clear = () => list.update(() => []);
  for (const [error, text] of [
    [
      new DOMException('', 'QuotaExceededError'),
      '设备存储空间已满，更改未能保存，请清理空间后重试',
    ],
    [new Error('busy'), '删除失败'],
  ] as const) {
    storage.write = () => Promise.reject(error);
    // The elements are evaluated in order, so `errorText` already sees the failure of this
    // `clear`. The length of 1 shows that the rejected change didn't reach the entries.
    expect([await clear(), list.errorText('删除失败'), list.entries.length]).toEqual([
      false,
      text,
      1,
    ]);
  }
  storage.write = write;
  expect([await clear(), list.entries]).toEqual([true, []]);
});
