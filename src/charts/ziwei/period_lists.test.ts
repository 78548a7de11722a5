import { expect, test } from 'vitest';
import type { Gender } from '../../calendar_core/core/cycle';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { castZiwei } from './cast';
import type { ZiweiEngineConfig } from './engine/config';
import { mutagenKeys, translateKey } from './engine/names';
import {
  agePeriod,
  childhoodPeriod,
  daysOf,
  decadesOf,
  hoursOf,
  monthsOf,
  type Period,
  periodLayerOf,
  yearsOf,
} from './period_lists';

const config: ZiweiEngineConfig = {
  yearDivide: 'normal',
  horoscopeDivide: 'normal',
  ageDivide: 'normal',
  algorithm: 'normal',
  dayDivide: 'current',
  leapMonthMode: 'split',
};

const cast = (birth: string, { gender = '男' as Gender, variant = 0, options = {} } = {}) => {
  const owner = {
    name: '',
    gender,
    birthTime: LocalDateTime.parse(birth),
    useTrueSolarTime: false,
  };
  return castZiwei(owner, { ...config, ...options }, { variant });
};

const textOf = ({
  lines,
  pillar,
  palace,
}: Pick<Period, 'pillar' | 'palace'> & { lines?: readonly string[] }) =>
  [...(lines ?? []), pillar.name, '寅卯辰巳午未申酉戌亥子丑'[palace]].join(' ');

test('computes the periods of a man born at 甲辰年正月初一午时, from decade to hour', () => {
  const { chart } = cast('2024-02-10 12:00');
  const decades = decadesOf(chart);
  expect(decades.slice(0, 3).map(textOf)).toEqual([
    '1-3岁 壬申 申',
    '4-13岁 壬申 申',
    '14-23岁 癸酉 酉',
  ]);
  expect(decades.at(-2)!.lines).toEqual(['104-113']);
  const years = yearsOf(chart, decades[0]);
  expect(years.map(textOf)).toEqual([
    '2024年 1岁 甲辰 辰',
    '2025年 2岁 乙巳 巳',
    '2026年 3岁 丙午 午',
  ]);
  expect(years.map(({ age }) => textOf(childhoodPeriod(chart, age)))).toEqual([
    '壬申 申',
    '戊辰 辰',
    '丁卯 卯',
  ]);
  expect(yearsOf(chart, decades.at(-1)!).at(-1)!.age).toBe(120);
  const months = monthsOf(chart, years[0]);
  expect([0, 1, 11].map((i) => textOf(months[i]))).toEqual([
    '正月 丙寅 戌',
    '二月 丁卯 亥',
    '腊月 丁丑 酉',
  ]);
  const days = daysOf(months[0]);
  expect(days).toHaveLength(29);
  expect(textOf(days[0])).toBe('初一 甲辰 戌');
  const hours = hoursOf(days[0]);
  expect([0, 6].map((i) => textOf(hours[i]))).toEqual(['子时 甲子 戌', '午时 庚午 辰']);
});

test('changes the decades with 命宫, but not the months, which depend on month and hour of birth', () => {
  const { chart } = cast('2024-02-10 12:00', { variant: 2 });
  const [childhood] = decadesOf(chart);
  expect(childhood.lines).toEqual(['1-5岁']);
  expect(textOf(monthsOf(chart, yearsOf(chart, childhood)[0])[0])).toBe('正月 丙寅 戌');
});

test('derives the mutagens of 小限 from the stem of its palace', () => {
  const { chart } = cast('2024-02-10 12:00', { gender: '女' });
  const period = agePeriod(chart, 2);
  expect(textOf(period)).toBe('癸酉 酉');
  const { mutagens } = periodLayerOf(chart, period);
  expect(
    [...mutagens].map(([star, mutagen]) => translateKey(star) + translateKey(mutagen)),
  ).toEqual(['破军禄', '巨门权', '太阴科', '贪狼忌']);
  expect([...mutagens.values()]).toEqual(mutagenKeys);
});

test.each([
  ['2024-02-05 12:00', {}, 2023, '6-15岁 己未 未', '16-25岁 戊午 午', '甲辰 丙寅'],
  [
    '2024-02-05 12:00',
    { yearDivide: 'exact' },
    2024,
    '5-14岁 辛未 未',
    '15-24岁 壬申 申',
    '甲辰 丙寅',
  ],
  [
    '2024-02-04 10:00',
    { yearDivide: 'exact' },
    2023,
    '3-12岁 庚申 申',
    '13-22岁 己未 未',
    '癸卯 乙丑',
  ],
])(
  'born at %s with %o in the year %i: %s, then %s',
  (birth, options, year, first, second, pillars) => {
    const { chart } = cast(birth, { options });
    expect(chart.birthYear).toBe(year);
    expect(decadesOf(chart).slice(1, 3).map(textOf)).toEqual([first, second]);
    expect(chart.chineseDate).toMatch(pillars);
  },
);
