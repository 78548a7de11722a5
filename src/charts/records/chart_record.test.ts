import { describe, expect, test } from 'vitest';
import { MemoryStorage } from '../../app/stores/preference_storage';
import { listOf, PreferenceStore } from '../../app/stores/preferences';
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

test('the id of a chart is made from kind, second and sorted parameters', () => {
  expect(chart(1990).id).toBe('ce1803d2763df812e1dcf64faffec4e3');
  const reordered = { year: 1990, gender: '男', orientation: '坐北朝南' };
  expect(chart(1990, { paiPanParams: reordered, guaZhu: '甲' }).id).toBe(chart(1990).id);
  expect(chart(1990, { qiGuaTime: at('2024-10-27 14:05:31') }).id).not.toBe(chart(1990).id);
});

test('saving a chart again keeps its place, its notes and when it was first saved', async () => {
  const preferences = new PreferenceStore();
  await preferences.load(new MemoryStorage());
  const store = new ChartRecordStore(preferences);
  const first = chart(1, { savedTime: at('2020-01-01') });
  expect(await store.save(first)).toBe('success');
  expect(await store.save(chart(1))).toBe('duplicate');
  await store.save(chart(2));
  expect(await store.saveNote(first.id, '笔记')).toBe(true);
  expect(await store.save(chart(1, { guaZhu: '乙' }))).toBe('success');
  expect((await store.loadWithNotes())[1]).toMatchObject({
    id: first.id,
    guaZhu: '乙',
    notes: '笔记',
    savedTime: first.savedTime,
  });
  expect(await store.save(chart(1, { notes: '' }))).toBe('success');
  expect(store.noteOf(first.id)).toBe('');
  expect(await store.saveNote('unknown', 'x')).toBe(false);
});

describe('beside a version that keeps the notes in the list', () => {
  const LIST = 'saved_gua_xiang_list';
  type Stored = { id: string; notes: string | null };

  /** A window of that version: whatever it does, it reads, changes and writes the list as it is stored. */
  const olderWindow = (storage: MemoryStorage) => {
    const change = (next: (all: Stored[]) => Stored[]) =>
      storage.transaction(async (values) => {
        const all = listOf(await values.get(LIST)).map((text): Stored => JSON.parse(text));
        values.put(
          LIST,
          next(all).map((one) => JSON.stringify(one)),
        );
        return all;
      });
    return {
      titles: async () => (await change((all) => all)).map(({ id }) => id),
      save: (id: string, notes: string | null = null) => change((all) => [{ ...stored(id), notes }, ...all]),
      note: (id: string, notes: string) =>
        change((all) => all.map((one) => (one.id === id ? rewritten(one, notes) : one))),
      delete: (id: string) => change((all) => all.filter((one) => one.id !== id)),
    };
  };
  const stored = (id: string) => chart(1, { id, savedTime: at('2024-01-01') }).toJson();
  /** What it doesn't know of a chart is gone when it writes it. */
  const rewritten = (one: Stored, notes: string) => {
    const { id, shuShuType, guaZhu, qiGuaShiXiang, qiGuaTime, paiPanParams, savedTime } = one as ReturnType<
      typeof stored
    >;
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
    (await store.loadWithNotes()).map(({ id, notes }) => `${id}${notes ? `：${textsOf(notes)}` : ''}`);
  const textsOf = (notes: string) => notes.match(/[甲乙丙丁]的[^"]*/g)?.join('、');

  type Windows = Awaited<ReturnType<typeof openBoth>>;
  test.each<[string, (windows: Windows) => Promise<unknown>, string[]]>([
    ['nothing is done', async () => {}, ['甲：甲的笔记', '乙：乙的笔记', '丙']],
    [
      'the older one adds to a note that it shows without its text',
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
      'both write a note on one chart before either knows of the other',
      async ({ older, newer }) => {
        await newer.saveNote('丙', '丙的笔记');
        await older.note('丙', '丙的批语');
      },
      ['甲：甲的笔记', '乙：乙的笔记', '丙：丙的笔记、丙的批语'],
    ],
    [
      'the newer one deletes what the older one still shows',
      async ({ older, newer }) => (await newer.delete('甲')) && older.note('甲', '甲的批语'),
      ['乙：乙的笔记', '丙'],
    ],
  ])('nothing is lost or doubled when %s', async (_, steps, expected) => {
    const windows = await openBoth();
    await steps(windows);
    for (let starts = 0; starts < 2; starts++) {
      const later = await openWindow(windows.storage);
      expect(await notesIn(later)).toEqual(expected);
      expect(await later.compact()).toBe(true);
      expect(await notesIn(later)).toEqual(expected);
    }
    expect(await windows.older.titles()).toEqual(expected.map((text) => text[0]));
  });

  test('the older one keeps all notes in sight but those that are changed here, until all is put in order', async () => {
    const { storage, newer } = await openBoth();
    const notesInList = () => (storage.values.get(LIST) as string[]).map((text) => JSON.parse(text).notes);
    await newer.loadNote('甲');
    await newer.saveNote('甲', '甲的新笔记');
    await newer.save(chart(1, { id: '丁' }));
    expect(notesInList()).toEqual([null, '乙的笔记', null]);
    expect(await notesIn(newer)).toEqual(['丁', '甲：甲的新笔记', '乙：乙的笔记', '丙']);
    await newer.compact();
    expect(notesInList()).toEqual([null, null, null, null]);
  });

  test('a chart still goes by its rules after the older one has written a note', async () => {
    const { storage, newer, older } = await openBoth();
    const rules = { bazi_zishi_mode: 'early' };
    await newer.save(chart(1, { id: '丁', rules }));
    await newer.compact();
    await older.note('丁', '丁的笔记');
    expect((await (await openWindow(storage)).loadWithNotes())[0]).toMatchObject({ notes: '丁的笔记', rules });
  });

  test('the note of a chart that can no longer be read waits for a version that reads it', async () => {
    const { storage, newer, older } = await openBoth();
    await newer.compact();
    const texts = storage.values.get(LIST) as string[];
    const damaged = texts.with(0, texts[0].replace('qiGuaTime', 'moment'));
    storage.values.set(LIST, damaged);
    await older.delete('乙');
    const later = await openWindow(storage);
    await later.save(chart(1, { id: '丁' }));
    await later.compact();
    await later.updateAll((all) => all.slice(1));
    expect(await notesIn(later)).toEqual(['丙']);
    storage.values.set(LIST, [texts[0]]);
    expect(await notesIn(await openWindow(storage))).toEqual(['甲：甲的笔记']);
  });

  test('a device without room for the move shows and keeps everything as it was, and moves it later', async () => {
    const { storage, newer } = await openBoth();
    const before = new Map(storage.values);
    const change = storage.transaction.bind(storage);
    storage.transaction = (step) =>
      change((values) => {
        const refuse = () => {
          throw new DOMException('', 'QuotaExceededError');
        };
        return step({ ...values, put: refuse });
      });
    await newer.loadNote('甲');
    expect(newer.noteOf('甲')).toBe('甲的笔记');
    expect([await newer.saveNote('甲', '新'), newer.errorText('')]).toEqual([false, expect.stringContaining('已满')]);
    expect(storage.values).toEqual(before);
    storage.transaction = change;
    expect(await newer.saveNote('甲', '甲的新笔记')).toBe(true);
    expect(await notesIn(await openWindow(storage))).toEqual(['甲：甲的新笔记', '乙：乙的笔记', '丙']);
  });
});
