import { describe, expect, test } from 'vitest';
import { MemoryStorage } from '../../app/stores/preference_storage';
import { PreferenceStore, toStringList } from '../../app/stores/preferences';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { ChartRecord } from './chart_record';
import { ChartRecordStore } from './chart_record_store';
import { ShuShuType } from './shu_shu_type';

const at = (text: string) => LocalDateTime.parse(text);
const chart = (year: number, more = {}) =>
  new ChartRecord({
    shuShuType: ShuShuType.baZhai,
    qiGuaTime: at('2024-10-27 14:05:30.250'),
    paiPanParams: { orientation: '坐北朝南', gender: '男', year },
    ...more,
  });

test('derives the id of a chart from its method, second and sorted parameters', () => {
  expect(chart(1990).id).toBe('ce1803d2763df812e1dcf64faffec4e3');
  const reordered = { year: 1990, gender: '男', orientation: '坐北朝南' };
  expect(chart(1990, { paiPanParams: reordered, guaZhu: '甲' }).id).toBe(chart(1990).id);
  expect(chart(1990, { qiGuaTime: at('2024-10-27 14:05:31') }).id).not.toBe(chart(1990).id);
});

test('preserves the position, the notes and the time of the first save when a chart is saved again', async () => {
  const preferences = new PreferenceStore();
  await preferences.load(new MemoryStorage());
  const store = new ChartRecordStore(preferences);
  const first = chart(1, { savedTime: at('2020-01-01') });
  expect(await store.save(first)).toBe('success');
  expect(await store.save(chart(1))).toBe('duplicate');
  await store.save(chart(2));
  expect(await store.updateNote(first.id, () => '笔记')).toBe(true);
  expect(await store.save(chart(1, { guaZhu: '乙' }))).toBe('success');
  expect((await store.loadWithNotes())[1]).toMatchObject({
    id: first.id,
    guaZhu: '乙',
    notes: '笔记',
    savedTime: first.savedTime,
  });
  expect(await store.save(chart(1, { notes: '' }))).toBe('success');
  expect(store.noteOf(first.id)).toBe('');
  expect(await store.updateNote('unknown', () => 'x')).toBe(false);
});

describe('next to an older version that stores notes in the list', () => {
  const LIST = 'saved_gua_xiang_list';
  type Stored = { id: string; notes: string | null };

  /** A window of that version. Every action reads, changes and writes the stored list. */
  const olderWindow = (storage: MemoryStorage) => {
    const change = (next: (all: Stored[]) => Stored[]) =>
      storage.transaction(async (values) => {
        const all = toStringList(await values.get(LIST)).map((text): Stored => JSON.parse(text));
        values.put(
          LIST,
          next(all).map((one) => JSON.stringify(one)),
        );
        return all;
      });
    return {
      titles: async () => (await change((all) => all)).map(({ id }) => id),
      save: (id: string, notes: string | null = null) =>
        change((all) => [{ ...stored(id), notes }, ...all]),
      note: (id: string, notes: string) =>
        change((all) => all.map((one) => (one.id === id ? rewritten(one, notes) : one))),
      delete: (id: string) => change((all) => all.filter((one) => one.id !== id)),
    };
  };
  const stored = (id: string) => chart(1, { id, savedTime: at('2024-01-01') }).toJson();
  /** Writing a chart drops the fields that this version doesn't know. */
  const rewritten = (one: Stored, notes: string) => {
    const { id, shuShuType, guaZhu, qiGuaShiXiang, qiGuaTime, paiPanParams, savedTime } =
      one as ReturnType<typeof stored>;
    return { id, shuShuType, guaZhu, qiGuaShiXiang, qiGuaTime, notes, paiPanParams, savedTime };
  };

  async function openWindow(storage: MemoryStorage) {
    const preferences = new PreferenceStore();
    await preferences.load(storage);
    return new ChartRecordStore(preferences);
  }

  async function openBoth() {
    const storage = new MemoryStorage();
    const older = olderWindow(storage);
    for (const id of ['丙', '乙', '甲']) await older.save(id, id === '丙' ? null : `${id}的笔记`);
    return { storage, older, newer: await openWindow(storage) };
  }
  const notesIn = async (store: ChartRecordStore) =>
    (await store.loadWithNotes()).map(
      ({ id, notes }) => `${id}${notes ? `：${textsOf(notes)}` : ''}`,
    );
  const textsOf = (notes: string) => notes.match(/[甲乙丙丁]的[^"]*/g)?.join('、');

  type Windows = Awaited<ReturnType<typeof openBoth>>;
  test.each<[string, (windows: Windows) => Promise<unknown>, string[]]>([
    ['nothing is changed', async () => {}, ['甲：甲的笔记', '乙：乙的笔记', '丙']],
    [
      'the older one edits a note that it shows as empty',
      async ({ older, newer }) => (await newer.compact()) && older.note('甲', '甲的批语'),
      ['甲：甲的笔记、甲的批语', '乙：乙的笔记', '丙'],
    ],
    [
      'both save a chart, and the older one deletes another',
      async ({ older, newer }) => {
        await newer.save(chart(1, { id: '丁', notes: '丁的笔记' }));
        await older.save('戊');
        await older.delete('乙');
      },
      ['丁：丁的笔记', '戊', '甲：甲的笔记', '丙'],
    ],
    [
      'both write a note on the same chart at the same time',
      async ({ older, newer }) => {
        await newer.updateNote('丙', () => '丙的笔记');
        await older.note('丙', '丙的批语');
      },
      ['甲：甲的笔记', '乙：乙的笔记', '丙：丙的笔记、丙的批语'],
    ],
    [
      'the newer one deletes a chart that the older one still shows',
      async ({ older, newer }) => (await newer.delete('甲')) && older.note('甲', '甲的批语'),
      ['乙：乙的笔记', '丙'],
    ],
  ])('loses and duplicates nothing when %s', async (_, steps, expected) => {
    const windows = await openBoth();
    await steps(windows);
    for (let starts = 0; starts < 2; starts++) {
      const later = await openWindow(windows.storage);
      expect(await notesIn(later)).toEqual(expected);
      expect(await later.compact()).toBe(true);
      expect(await notesIn(later)).toEqual(expected);
    }
    expect(await windows.older.titles()).toEqual(expected.map((text) => text[0]));
    const storedNotes = [...windows.storage.values.keys()]
      .filter((key) => key.includes('note '))
      .map((key) => key.at(-1));
    expect(storedNotes.sort()).toEqual(expected.flatMap((text) => (text[1] ? text[0] : [])).sort());
  });

  test('leaves notes that are not changed here readable for the older one until the store is compacted', async () => {
    const { storage, newer } = await openBoth();
    const notesInList = () =>
      (storage.values.get(LIST) as string[]).map((text) => JSON.parse(text).notes);
    await newer.loadNote('甲');
    await newer.updateNote('甲', () => '甲的新笔记');
    await newer.save(chart(1, { id: '丁' }));
    expect(notesInList()).toEqual([null, '乙的笔记', null]);
    expect(await notesIn(newer)).toEqual(['丁', '甲：甲的新笔记', '乙：乙的笔记', '丙']);
    await newer.compact();
    expect(notesInList()).toEqual([null, null, null, null]);
  });

  test('preserves the rules of a chart when the older one writes a note', async () => {
    const { storage, newer, older } = await openBoth();
    const rules = { bazi_zishi_mode: 'early' };
    await newer.save(chart(1, { id: '丁', rules }));
    await newer.compact();
    await older.note('丁', '丁的笔记');
    expect((await (await openWindow(storage)).loadWithNotes())[0]).toMatchObject({
      notes: '丁的笔记',
      rules,
    });
  });

  test.each([LIST, 'saved_gua_xiang_recent'])(
    'preserves the note of an unreadable chart in %s for a version that can read it',
    async (key) => {
      const { storage, newer, older } = await openBoth();
      await newer.compact();
      const [text, ...others] = storage.values.get(LIST) as string[];
      storage.values.set(LIST, others);
      const damaged = text.replace('qiGuaTime', 'moment');
      storage.values.set(key, [damaged, ...toStringList(storage.values.get(key))]);
      await older.delete('乙');
      const later = await openWindow(storage);
      await later.save(chart(1, { id: '丁' }));
      await later.compact();
      await later.updateAll((all) => all.slice(1));
      expect(await notesIn(later)).toEqual(['丙']);
      storage.values.set(LIST, [text]);
      expect(await notesIn(await openWindow(storage))).toEqual(['甲：甲的笔记']);
    },
  );

  const readable = chart(1, { id: '甲' });
  test.each<[string, (store: ChartRecordStore) => Promise<unknown>]>([
    ['saved again', (store) => store.save(readable)],
    ['imported', (store) => store.updateAll((all) => [readable, ...all])],
  ])('restores the note of an unreadable chart when the chart is %s', async (_, restore) => {
    const { storage, newer } = await openBoth();
    await newer.compact();
    const texts = storage.values.get(LIST) as string[];
    storage.values.set(LIST, texts.with(0, texts[0].replace('qiGuaTime', 'moment')));
    const later = await openWindow(storage);
    await restore(later);
    expect(await notesIn(later)).toEqual(['甲：甲的笔记', '乙：乙的笔记', '丙']);
  });

  test('leaves everything in place if there is no space for moving the notes, and moves them later', async () => {
    const { storage, newer } = await openBoth();
    const before = new Map(storage.values);
    const change = storage.transaction.bind(storage);
    storage.transaction = (callback) =>
      change((values) => {
        const fail = () => {
          throw new DOMException('', 'QuotaExceededError');
        };
        return callback({ ...values, put: fail });
      });
    await newer.loadNote('甲');
    expect(newer.noteOf('甲')).toBe('甲的笔记');
    expect([await newer.updateNote('甲', () => '新'), newer.errorText('')]).toEqual([
      false,
      expect.stringContaining('已满'),
    ]);
    expect(storage.values).toEqual(before);
    storage.transaction = change;
    expect(await newer.updateNote('甲', () => '甲的新笔记')).toBe(true);
    expect(await notesIn(await openWindow(storage))).toEqual([
      '甲：甲的新笔记',
      '乙：乙的笔记',
      '丙',
    ]);
  });
});
