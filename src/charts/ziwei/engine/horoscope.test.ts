import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { buildAstrolabe } from './astrolabe';
import { astrolabeHoroscopeAt } from './horoscope';
import type { HoroscopeItem } from './model';
import { translateKey } from './names';

/** A man born in 甲辰年正月初一午时: 金四局, 命宫 in 申. */
const astrolabe = buildAstrolabe({ date: LocalDateTime.parse('2024-02-10').date, timeIndex: 6, gender: 'male' });

const at = (moment: string) => astrolabeHoroscopeAt(astrolabe, LocalDateTime.parse(moment));
const placeOf = ({ index, heavenlyStem, earthlyBranch }: HoroscopeItem) =>
  '寅卯辰巳午未申酉戌亥子丑'[index] + translateKey(heavenlyStem) + translateKey(earthlyBranch);

test.each([
  // 童限 goes by age: 命宫, 财帛, 疾厄; the first decade begins at 4. Then 小限, year, month, day, hour.
  ['2024-02-10 00:30', '童限', '申壬申 戌甲戌 辰甲辰 戌丙寅 戌甲辰 戌甲子'],
  ['2024-03-10 12:00', '童限', '申壬申 戌甲戌 辰甲辰 亥丁卯 亥癸酉 巳戊午'],
  ['2025-02-10 23:30', '童限', '辰戊辰 亥乙亥 巳乙巳 亥戊寅 亥辛亥 亥戊子'],
  ['2027-06-01 12:00', '大限', '申壬申 丑丁丑 未丁未 辰乙巳 午辛亥 子甲午'],
])('%s: %s, %s', (moment, name, places) => {
  const { decadal, age, yearly, monthly, daily, hourly } = at(moment);
  expect(translateKey(decadal.name)).toBe(name);
  expect([decadal, age, yearly, monthly, daily, hourly].map(placeOf).join(' ')).toBe(places);
});

test('names, transformations and moving stars of a period', () => {
  const { yearly, age } = at('2024-03-10 12:00');
  expect(yearly.palaceNames.map(translateKey).slice(1, 4)).toEqual(['兄弟', '命宫', '父母']);
  expect(yearly.mutagen.map(translateKey)).toEqual(['廉贞', '破军', '武曲', '太阳']);
  expect(age.mutagen).toEqual(yearly.mutagen);
  const stars = yearly.stars!.map((palace) => palace.map(({ name }) => translateKey(name)).join(''));
  expect(stars.join('|')).toBe('流禄流马|流羊||流昌流喜|年解|流钺||流曲||流鸾||流魁流陀');
});

test('beyond the last decade no palace is found', () => {
  expect(at('2200-01-01').decadal).toMatchObject({ index: -1, name: 'decadal' });
});
