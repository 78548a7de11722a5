import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { buildAstrolabe } from './astrolabe';
import type { ZiweiEngineConfig } from './config';
import { horoscopeItemText, palaceText } from './debug_texts';
import { horoscopeAt } from './horoscope';
import type { StarsByPalace } from './model';
import { translateKey } from './names';
import { isEmptyPalace, palaceHasOneOf, palaceOf } from './palaces';

const config: ZiweiEngineConfig = {
  yearDivide: 'normal',
  horoscopeDivide: 'normal',
  ageDivide: 'normal',
  algorithm: 'normal',
  dayDivide: 'current',
  leapMonthMode: 'split',
};

/** A man; 命宫 in 申, the first decade from 4 on. */
const chartWith = (options: Partial<ZiweiEngineConfig> = {}) =>
  buildAstrolabe(
    { birth: LocalDateTime.parse('2024-02-10 12:00'), gender: 'male' },
    { ...config, ...options },
  );
const chart = chartWith();
const at = (time: string, of = chart) => horoscopeAt(of, LocalDateTime.parse(time));

test.each([
  // age, then stem and branch of 大限 (or childhood), 小限, year, month, day and hour, each with
  // the branch of its palace
  ['2024-02-10 12:00', 1, '壬申申 甲戌戌 甲辰辰 丙寅戌 甲辰戌 庚午辰'],
  // The first half of a leap month.
  ['2025-08-01 12:00', 2, '戊辰辰 乙亥亥 乙巳巳 癸未辰 壬寅亥 丙午巳'],
  // The second half of a leap month.
  ['2025-08-20 23:30', 2, '戊辰辰 乙亥亥 乙巳巳 甲申巳 壬戌未 庚子未'],
  ['2060-03-05 10:00', 37, '乙亥亥 甲戌戌 庚辰辰 己卯亥 丁丑丑 乙巳午'],
  ['2023-01-01 10:00', -1, '甲子- 甲子- 壬寅寅 壬子未 己未辰 己巳酉'], // before the birth
])('the periods at %s, at the nominal age %i, are %s', (time, age, expected) => {
  const { decadal, age: ageItem, yearly, monthly, daily, hourly } = at(time);
  const texts = [decadal, ageItem, yearly, monthly, daily, hourly].map(
    ({ heavenlyStem, earthlyBranch, index }) =>
      [
        translateKey(heavenlyStem),
        translateKey(earthlyBranch),
        '寅卯辰巳午未申酉戌亥子丑'[index] ?? '-',
      ].join(''),
  );
  expect([ageItem.nominalAge, texts.join(' ')]).toEqual([age, expected]);
});

test('moves to the next decade after ten full years', () => {
  const decades = [2026, 2027, 2036, 2037].map((year) => at(`${year}-06-01 12:00`).decadal);
  expect(decades.map(({ name, index }) => `${name} ${'寅卯辰巳午未申酉戌亥子丑'[index]}`)).toEqual([
    'childhood 卯',
    'decadal 申',
    'decadal 申',
    'decadal 酉',
  ]);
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

/** The branches of the stars that move in the years from 甲子 to 乙亥. */
const FLOW_STARS = `
年解 戌酉申未午巳辰卯寅丑子亥
流魁 丑子亥亥丑子丑午卯卯丑子
流钺 未申酉酉未申未寅巳巳未申
流昌 巳午申酉申酉亥子寅卯巳午
流曲 酉申午巳午巳卯寅子亥酉申
流禄 寅卯巳午巳午申酉亥子寅卯
流羊 卯辰午未午未酉戌子丑卯辰
流陀 丑寅辰巳辰巳未申戌亥丑寅
流马 寅亥申巳寅亥申巳寅亥申巳
流鸾 卯寅丑子亥戌酉申未午巳辰
流喜 酉申未午巳辰卯寅丑子亥戌
`;

test('places the moving stars of twelve years', () => {
  const years = Array.from({ length: 12 }, (_, i) => at(`${1984 + i}-06-01 12:00`).yearly.stars!);
  const rows = FLOW_STARS.trim().split('\n');
  const branchOf = (name: string) => (palaces: StarsByPalace) =>
    '寅卯辰巳午未申酉戌亥子丑'[
      palaces.findIndex((stars) => stars.some((star) => translateKey(star.name) === name))
    ];
  expect(
    rows.map((row) => `${row.slice(0, 2)} ${years.map(branchOf(row.slice(0, 2))).join('')}`),
  ).toEqual(rows);
});

test('increases the age after the month of birth with `birthday` and the year at 立春 with `exact`', () => {
  const ages = ['2024-02-10', '2024-02-11', '2025-02-20', '2025-03-01'].map(
    (day) => at(`${day} 12:00`, chartWith({ ageDivide: 'birthday' })).age.nominalAge,
  );
  expect(ages).toEqual([0, 1, 1, 2]);
  const years = (['normal', 'exact'] as const).map(
    (horoscopeDivide) =>
      at('2026-02-10 12:00', chartWith({ horoscopeDivide })).yearly.earthlyBranch,
  );
  expect(years.map(translateKey)).toEqual(['巳', '午']);
});

test('detects empty palaces and palaces with given stars', () => {
  const wealth = palaceOf(chart, 'wealthPalace');
  const soul = palaceOf(chart, 'soulPalace');
  expect([isEmptyPalace(wealth), isEmptyPalace(wealth, ['zuoFuMin']), isEmptyPalace(soul)]).toEqual(
    [true, false, false],
  );
  expect([
    palaceHasOneOf(soul, ['juMenMaj', 'ziWeiMaj']),
    palaceHasOneOf(soul, ['ziWeiMaj']),
  ]).toEqual([true, false]);
  expect(palaceText(soul)).toMatch(/^index = 6, palace name = 命宫, decadals range \[4, 13], /);
});
