import { expect, test } from 'vitest';
import { MemoryStorage } from '../../app/stores/preference_storage';
import { PreferenceStore } from '../../app/stores/preferences';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { ChartRecord, ChartRecordStore } from './chart_records';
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
  expect(store.loadAll()[1]).toMatchObject({ id: first.id, guaZhu: '乙', notes: '笔记', savedTime: first.savedTime });
  expect(await store.save(chart(1, { notes: '' }))).toBe('success');
  expect(store.findById(first.id)?.notes).toBe('');
  expect(await store.saveNote('unknown', 'x')).toBe(false);
});
