import { describe, expect, test } from 'vitest';
import { LocalDateTime } from './local_date_time';
import { LunarDate, LunarMonth, LunarYear } from './lunar_date';
import { SolarDate } from './solar_date';
import { newMoonDay, termDay } from './term_days';

/** The reform of 1645. */
const END_OF_MEAN_SUN = 2322140;

const solar = (text: string) =>
  SolarDate.of(...(text.split('-').map(Number) as [number, number, number]));

/**
 * Months that the Chinese calendar of `Intl` starts a day off or numbers differently. Its sun and
 * moon are only accurate to some minutes, and these new moons, or the mid-terms that decide the
 * leap month, fall that close to midnight (times at UTC+8).
 */
const INTL_ERRORS: Record<string, string> = {
  '1917-03-23': 'mid-term on 21 April at 00:17: the second month is repeated, not the third',
  '1922-06-25': 'mid-term on 24 July at 00:20: the fifth month is repeated, not the sixth',
  '1954-02-03': 'new moon at 23:55',
  '1955-02-22': 'new moon at 23:54',
  '1987-07-26': 'mid-term on 24 August at 00:10: the sixth month is repeated, not the seventh',
  '1999-01-17': 'new moon at 23:46',
  '2012-08-17': 'new moon at 23:54',
  '2018-11-08': 'new moon at 00:02',
  '2027-02-06': 'new moon at 23:56',
  '2030-02-03': 'new moon at 00:08',
  '2070-03-12': 'new moon at 23:52',
};

test('agrees with `Intl` on every day from 1900 to 2100, apart from its known errors', () => {
  const intl = new Intl.DateTimeFormat('en-u-ca-chinese', {
    timeZone: 'UTC',
    month: 'numeric',
    day: 'numeric',
  });
  const wrong = new Set<string>();
  for (let month = LunarMonth.of(1899, 11); month.year <= 2100; month = month.step(1)) {
    // Days count up in both calendars, so the first and the last are enough.
    const isRight = [1, month.dayCount].every((day) => {
      const ours = `${month.month}${month.isLeap ? 'bis' : ''}/${day}`;
      return intl.format((month.firstDayNumber + day - 1 - 2440588) * 86_400_000) === ours;
    });
    if (!isRight) wrong.add(LocalDateTime.ofJulianDay(month.firstDayNumber).dateText);
  }
  // A month that `Intl` numbers differently affects its neighbors, and one that it starts early
  // shortens the month before.
  const knownErrors = Object.keys(INTL_ERRORS);
  const isNearKnownError = (text: string) =>
    knownErrors.some((each) => Math.abs(solar(each).daysSince(solar(text))) <= 30);
  expect([...wrong].filter((text) => !isNearKnownError(text))).toEqual([]);
  expect(knownErrors.filter((text) => !wrong.has(text))).toEqual([]);
});

test('has the leap months of the published calendars', () => {
  const numerals = '正二三四五六七八九十冬腊';
  const published = `
    1403冬 1450正 1583二 1642冬
    1645六 1648四 1651二 1653六 1656五 1659三 1661七 1664六 1667四 1670二 1672七 1675五 1678三 1680八 1683六 1686四 1689三
    1691七 1694五 1697三 1699七 1702六 1705四 1708三 1710七 1713五 1716三 1718八 1721六 1724四 1727三 1729七 1732五 1735四
    1737九 1740六 1743四 1746三 1748七 1751五 1754四 1756九 1759六 1762五 1765二 1767七 1770五 1773三 1775十 1778六 1781五
    1784三 1786七 1789五 1792四 1795二 1797六 1800四 1803二 1805六 1808五 1811三 1814二 1816六 1819四 1822三 1824七 1827五
    1830四 1832九 1835六 1838四 1841三 1843七 1846五 1849四 1851八 1854七 1857五 1860三 1862八 1865五 1868四 1870十 1873六
    1876五 1879三 1881七 1884五 1887四 1890二 1892六 1895五 1898三 1900八 1903五 1906四 1909二 1911六 1914五 1917二 1919七
    1922五 1925四 1928二 1930六 1933五 1936三 1938七 1941六 1944四 1947二 1949七 1952五 1955三 1957八 1960六 1963四 1966三
    1968七 1971五 1974四 1976八 1979六 1982四 1984十 1987六 1990五 1993三 1995八 1998五 2001四 2004二 2006七 2009五 2012四
    2014九 2017六 2020四 2023二 2025六 2028五 2031三 2033冬`;
  const leapMonths = published.trim().split(/\s+/);
  const computed = Array.from({ length: 2034 - 1645 }, (_, index) => LunarYear.of(1645 + index))
    .filter((year) => year.leapMonth > 0)
    .map((year) => `${year.year}${numerals[year.leapMonth - 1]}`);
  expect(computed).toEqual(leapMonths.slice(4));
  for (const text of leapMonths.slice(0, 4)) {
    expect(numerals[LunarYear.of(Number(text.slice(0, 4))).leapMonth - 1], text).toBe(text[4]);
  }
});

test('has even months and terms since 721 BC, but for the calendar reforms that skipped or repeated days', () => {
  const unusualSteps = (next: (day: number) => number, first: number, shortest: number) => {
    const unusual: string[] = [];
    for (let day = next(first); day < END_OF_MEAN_SUN; ) {
      const length = next(day + shortest + 1) - day;
      if (length - shortest !== 0 && length - shortest !== 1) {
        unusual.push(`${Math.floor((day - 1721060) / 365.2425)}: ${length} days`);
      }
      day += length;
    }
    return unusual;
  };
  expect(unusualSteps(newMoonDay, 1457740, 29)).toEqual(['237: 28 days']);
  const terms = ['445: 12 days', '590: 14 days', '597: 17 days', '1075: 14 days', '1645: 17 days'];
  expect(unusualSteps(termDay, 1640700, 15)).toEqual(terms);
});

describe('historical dates', () => {
  test.each([
    ['626-07-02', '六月初四', 'the coup at the Xuanwu gate'],
    ['649-07-10', '五月廿六', 'death of emperor Taizong, months by the mean moon'],
    ['755-12-16', '十一月初九', 'An Lushan rises'],
    ['772-02-28', '正月二十', 'birth of Bai Juyi, new moon in the evening'],
    ['960-02-03', '正月初四', 'the mutiny at Chenqiao'],
    ['1037-01-08', '十二月十九', 'birth of Su Shi, new moon in the evening'],
    ['1086-05-21', '四月初六', 'death of Wang Anshi, new moon in the evening'],
    ['1142-01-27', '十二月廿九', 'death of Yue Fei'],
    ['1283-01-09', '十二月初九', 'death of Wen Tianxiang'],
    ['1398-06-24', '闰五月初十', 'death of the Hongwu emperor'],
    ['1449-09-01', '八月十五', 'the battle of Tumu'],
    ['1582-07-09', '六月二十', 'death of Zhang Juzheng'],
    ['1644-04-25', '三月十九', 'Beijing falls'],
    ['1906-05-13', '四月二十', 'new moon at Beijing close to midnight'],
    ['1954-02-03', '正月初一', 'new moon at 23:55'],
    ['2024-02-10', '正月初一', ''],
    ['2025-07-25', '闰六月初一', ''],
  ])('%s is %s', (day, lunarDay) => {
    const date = LunarDate.ofSolarDate(solar(day));
    expect(date.lunarMonth.name + date.dayName).toBe(lunarDay);
  });
});

test('converts every day to one lunar date and back, even around the reforms of the years 9 and 23', () => {
  const wrong: string[] = [];
  for (const [from, to] of [
    ['1-01-01', '30-01-01'],
    ['236-01-01', '241-01-01'],
    ['9990-01-01', '9999-12-31'],
  ]) {
    for (let date = solar(from); date.isBefore(solar(to)); date = date.addDays(1)) {
      const { year, month, day } = LunarDate.ofSolarDate(date);
      if (!LunarDate.of(year, month, day).toSolarDate().equals(date)) wrong.push(date.text);
    }
  }
  expect(wrong).toEqual([]);
});

test('steps over leap months and years', () => {
  const names = (from: LunarMonth, steps: number[]) => steps.map((step) => from.step(step).text);
  expect(names(LunarMonth.of(2020, 4), [0, 1, 2, 9])).toEqual([
    '农历庚子年四月',
    '农历庚子年闰四月',
    '农历庚子年五月',
    '农历庚子年十二月',
  ]);
  expect(names(LunarMonth.of(2021, 1), [-1, -9, -13])).toEqual([
    '农历庚子年十二月',
    '农历庚子年闰四月',
    '农历庚子年正月',
  ]);
});

test.each([
  [() => LunarDate.of(2024, -4, 1), 'illegal leap month -4 in lunar year 2024'],
  [() => LunarDate.of(2024, 13, 1), 'illegal lunar month: 13'],
  [() => LunarDate.of(2024, 13, 0), 'illegal lunar day 0'],
  [() => LunarDate.of(2024, 1, 30), 'illegal day 30 in 农历甲辰年正月'],
  [() => LunarDate.of(10000, 1, 1), 'illegal lunar year: 10000'],
])('rejects invalid lunar dates: %#', (make, message) => {
  expect(make).toThrow(message);
});
