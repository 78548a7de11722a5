import { expect, test } from 'vitest';
import { allLessonEntries } from '../../../../scripts/daliuren/lesson_entry';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { castDaliuren } from './cast';
import entries from './data/lesson_reference.json';
import { loadImperialReference } from './reference';
import { initialDaliurenOptions } from './request';

test.each([
  ['2025-01-16 16:00', { GanZhi: '乙酉', JuShu: 8, GanShang: '干上酉' }],
  ['2025-01-16 23:30', { GanZhi: '丙戌', JuShu: 12, GanShang: '干上午' }], // the next day's from 23:00 on
])('the entry of %s', async (moment, heading) => {
  const person = { characterName: '', characterBirthTime: null, selectedYear: 0, selectedGender: '', question: '' };
  const chart = castDaliuren({ ...initialDaliurenOptions, ...person, divineTime: LocalDateTime.parse(moment) });
  expect((await loadImperialReference(chart)).KeMing).toEqual(heading);
});

test('the stored entries are those that the engine gives; else run scripts/daliuren/build.ts', () => {
  expect(entries).toEqual(allLessonEntries());
});
