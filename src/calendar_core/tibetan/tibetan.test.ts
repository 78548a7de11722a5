import { expect, test } from 'vitest';
import { SolarDate } from '../core/solar_date';
import { RabjungYear, TibetanDate, TibetanMonth } from './tibetan';

test.each([
  ['1951-1-8', '第十六饶迥铁虎年十二月初一'],
  ['1959-2-8', '第十六饶迥土猪年正月初一'],
  ['2016-2-9', '第十七饶迥火猴年正月初一'],
  ['2024-2-10', '第十七饶迥木龙年正月初一'],
  ['2025-2-28', '第十七饶迥木蛇年正月初一'],
  ['2051-2-11', '第十八饶迥铁马年十二月三十'],
])('%s is the Tibetan %s', (solar, tibetan) => {
  const [year, month, day] = solar.split('-').map(Number);
  expect(TibetanDate.ofSolarDate(SolarDate.of(year, month, day)).text).toBe(tibetan);
});

test('gives every day from 1951 to 2051 its own Tibetan date, with the months in order', () => {
  const texts = new Set<string>();
  let month: TibetanMonth | undefined;
  for (
    let day = SolarDate.of(1951, 1, 8);
    !SolarDate.of(2051, 2, 11).isBefore(day);
    day = day.addDays(1)
  ) {
    const date = TibetanDate.ofSolarDate(day);
    texts.add(date.text);
    if (month && !month.equals(date.month)) expect(date.month.text).toBe(month.next.text);
    month = date.month;
    expect(
      TibetanDate.of(date.year, month.signedMonth, date.isLeapDay ? -date.day : date.day).text,
    ).toBe(date.text);
  }
  expect(texts.size).toBe(36560);
});

test('starts a cycle of sixty years with a fire hare year', () => {
  const texts = [1027, 1986, 1987, 2046, 2047].map((year) => RabjungYear.ofYear(year).text);
  expect(texts).toEqual([
    '第一饶迥火兔年',
    '第十六饶迥火虎年',
    '第十七饶迥火兔年',
    '第十七饶迥火虎年',
    '第十八饶迥火兔年',
  ]);
  expect(RabjungYear.of(16, 1, 2).year).toBe(2046);
});

test('returns the leap month of a year', () => {
  const leapMonths = [2016, 2019, 2021, 2022, 2024].map(
    (year) => RabjungYear.ofYear(year).leapMonth,
  );
  expect(leapMonths).toEqual([4, 1, 9, 0, 6]);
});

test.each([
  ['illegal rab-byung year: 1026', () => RabjungYear.ofYear(1026)],
  ['illegal rab-byung index: 151', () => RabjungYear.of(151, 0, 0)],
  ['month 11 must be 12 in rab-byung year 1950', () => TibetanMonth.of(1950, 11)],
  ['rab-byung year 2051 must between 1950 and 2050', () => TibetanMonth.of(2051, 1)],
  ['illegal leap month 5 in rab-byung year 2024', () => TibetanMonth.of(2024, -5)],
  ['illegal day 31 in 1', () => TibetanDate.of(2024, 1, 31)],
  ['illegal day 21 in 第十六饶迥铁虎年十二月', () => TibetanDate.of(1950, 12, 21)],
  ['illegal leap day 15 in 第十六饶迥铁虎年十二月', () => TibetanDate.of(1950, 12, -15)],
  ['illegal day 0 in 12', () => TibetanDate.ofSolarDate(SolarDate.of(1951, 1, 7))],
  [
    'rab-byung year 2051 must between 1950 and 2050',
    () => TibetanDate.ofSolarDate(SolarDate.of(2051, 2, 12)),
  ],
])('rejects invalid dates: %s', (message, create) => {
  expect(create).toThrow(message);
});
