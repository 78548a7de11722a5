import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { castDaliuren } from './cast';
import { imperialReference } from './reference';
import { initialDaliurenOptions } from './request';

test.each([
  ['2024-12-26 18:00', '甲子 9 干上午', '元首', '辰财，申官，子父。三传会成水局'],
  ['2025-01-16 16:00', '乙酉 8 干上酉', '知一', '未财，子父，巳子。初传旬空'],
  ['2025-01-16 23:30', '丙戌 12 干上午', '重审', '亥官，子官，丑子。三传逐位而进'], // the next day's from 23:00 on
])('the entry of %s: %s, %s', (moment, heading, form, transmissions) => {
  const person = { characterName: '', characterBirthTime: null, selectedYear: 0, selectedGender: '', question: '' };
  const chart = castDaliuren({ ...initialDaliurenOptions, ...person, divineTime: LocalDateTime.parse(moment) });
  const { KeMing, NeiRong } = imperialReference(chart);
  expect(Object.values(KeMing).join(' ')).toBe(heading);
  expect(NeiRong.课体.startsWith(`${form}。`)).toBe(true);
  expect(NeiRong.三传.startsWith(transmissions)).toBe(true);
});
