import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { buildAstrolabe } from './astrolabe';
import type { ZiweiEngineConfig } from './config';
import { horoscopeItemText, palaceText } from './debug_texts';
import { horoscopeAt } from './horoscope';
import { translateKey } from './names';
import { isEmptyPalace, palaceHasOneOf, palaceOf } from './palaces';

const config: ZiweiEngineConfig = {
  ...{ yearDivide: 'normal', horoscopeDivide: 'normal', ageDivide: 'normal', algorithm: 'normal' },
  ...{ dayDivide: 'current', leapMonthMode: 'split' },
};

/** A man; 命宫 in 申, the first decade from 4 on. */
const chartWith = (options: Partial<ZiweiEngineConfig> = {}) =>
  buildAstrolabe({ birth: LocalDateTime.parse('2024-02-10 12:00'), gender: 'male' }, { ...config, ...options });
const chart = chartWith();
const at = (time: string, of = chart) => horoscopeAt(of, LocalDateTime.parse(time));

test.each([
  // age, then stem and branch of 大限 (or childhood), 小限, year, month, day and hour, each with the branch of its palace
  ['2024-02-10 12:00', 1, '壬申申 甲戌戌 甲辰辰 丙寅戌 甲辰戌 庚午辰'],
  ['2025-08-20 23:30', 2, '戊辰辰 乙亥亥 乙巳巳 甲申巳 壬戌未 庚子未'], // the second half of a leap month
  ['2060-03-05 10:00', 37, '乙亥亥 甲戌戌 庚辰辰 己卯亥 丁丑丑 乙巳午'],
  ['2023-01-01 10:00', -1, '甲子- 甲子- 壬寅寅 壬子未 己未辰 己巳酉'], // before the birth
])('the periods at %s, at the nominal age %i, are %s', (time, age, expected) => {
  const { decadal, age: ageItem, yearly, monthly, daily, hourly } = at(time);
  const texts = [decadal, ageItem, yearly, monthly, daily, hourly].map(({ heavenlyStem, earthlyBranch, index }) =>
    [translateKey(heavenlyStem), translateKey(earthlyBranch), '寅卯辰巳午未申酉戌亥子丑'[index] ?? '-'].join(''),
  );
  expect([ageItem.nominalAge, texts.join(' ')]).toEqual([age, expected]);
});

test('renames the palaces from that of the period on and gives four stars a mutagen by its stem', () => {
  const { decadal, age, yearly } = at('2025-08-20 12:00');
  expect(decadal.palaceNames[decadal.index]).toBe('soulPalace');
  expect(decadal.name).toBe('childhood');
  expect(yearly.mutagen.map(translateKey).join(' ')).toBe('天机 天梁 紫微 太阴');
  expect([age.mutagen, age.stars]).toEqual([yearly.mutagen, undefined]);
  expect(horoscopeItemText(age)).toContain(
    'name: turn, heavenlyStem: 乙, earthlyBranch: 亥, palaceNames: [田宅, 官禄, ',
  );
});

test('increases the age after the month of birth with `birthday` and the year at 立春 with `exact`', () => {
  const ages = ['2024-02-10', '2024-02-11', '2025-02-20', '2025-03-01'].map(
    (day) => at(`${day} 12:00`, chartWith({ ageDivide: 'birthday' })).age.nominalAge,
  );
  expect(ages).toEqual([0, 1, 1, 2]);
  const years = (['normal', 'exact'] as const).map(
    (horoscopeDivide) => at('2026-02-10 12:00', chartWith({ horoscopeDivide })).yearly.earthlyBranch,
  );
  expect(years.map(translateKey)).toEqual(['巳', '午']);
});

test('detects empty palaces and palaces with given stars', () => {
  const [wealth, soul] = [palaceOf(chart, 'wealthPalace'), palaceOf(chart, 'soulPalace')];
  expect([isEmptyPalace(wealth), isEmptyPalace(wealth, ['zuoFuMin']), isEmptyPalace(soul)]).toEqual([
    ...[true, false, false],
  ]);
  expect([palaceHasOneOf(soul, ['juMenMaj', 'ziWeiMaj']), palaceHasOneOf(soul, ['ziWeiMaj'])]).toEqual([true, false]);
  expect(palaceText(soul)).toMatch(/^index = 6, palace name = 命宫, decadals range \[4, 13], /);
});
