import { expect, test } from 'vitest';
import { applyDaylightSaving, isDaylightSavingTime } from '../core/daylight_saving';
import { LocalDateTime } from '../core/local_date_time';
import { chartLunarDate, chartPillars, solarTermInfoAt } from './term_info';

const at = LocalDateTime.parse;

test.each([
  ['1986-05-20 12:00', '1986-05-20 11:00'],
  ['1988-04-16 12:00', '1988-04-16 12:00'],
  ['1988-04-17 01:30', '1988-04-17 01:30'],
  ['1988-04-17 03:00', '1988-04-17 02:00'],
  ['1988-09-11 00:30', '1988-09-10 23:30'],
  ['1988-09-11 02:00', '1988-09-11 02:00'],
  ['1992-07-01 12:00', '1992-07-01 12:00'],
])('converts %s in clock time to %s in standard time', (clock, standard) => {
  expect(applyDaylightSaving(at(clock), true).minuteText).toBe(standard);
});

test('daylight saving time begins and ends on the Sundays after 10 April and 10 September, but in 1986 on 4 May', () => {
  const sundayFrom = (day: string) => {
    let noon = at(`${day} 12:00`);
    while (noon.date.weekday !== 0) noon = noon.plusDays(1);
    return noon;
  };
  for (let year = 1986; year <= 1991; year++) {
    const begin = sundayFrom(year === 1986 ? '1986-05-04' : `${year}-04-11`);
    const end = sundayFrom(`${year}-09-11`);
    const noons = [begin.plusDays(-1), begin, end.plusDays(-1), end];
    expect(noons.map(isDaylightSavingTime), String(year)).toEqual([false, true, true, false]);
  }
});

test('returns the solar terms around a time', () => {
  const { previous, next, previousJie, nextJie } = solarTermInfoAt(at('2024-02-20 12:00'), 0);
  expect([previous, next, previousJie, nextJie].map(({ name }) => name)).toEqual([
    '雨水',
    '惊蛰',
    '立春',
    '惊蛰',
  ]);
  expect(previousJie.time).toMatch(/^2024-02-04 16:2/);
  expect(previousJie.days).toBeCloseTo(15.815, 2);
  expect(() => solarTermInfoAt(at('2024-02-20 12:00'), 2)).toThrow(
    'qiMethod: Only 0 or 1 is supported',
  );
});

test('divides the year evenly into mean terms from solstice to solstice', () => {
  const { previous, next, previousJie } = solarTermInfoAt(at('2023-12-22 12:00'), 1);
  expect([previous.name, next.name, previousJie.name]).toEqual(['冬至', '小寒', '大雪']);
  expect(previous.time).toMatch(/^2023-12-22 11:2/);
  expect(previous.days + next.days).toBeCloseTo(365.24 / 24, 2);
});

// In spring, mean terms are up to two days later than true ones.
test.each([
  ['2024-01-03', '癸卯甲子'],
  ['2023-12-25', '癸卯甲子'],
  ['2024-01-20', '癸卯乙丑'],
  ['2024-02-05', '癸卯乙丑'],
  ['2024-02-10', '甲辰丙寅'],
  ['1500-12-30', '庚申己丑'], // 小寒 fell in December
])('determines year and month by mean terms on %s', (date, pillars) => {
  const { all } = chartPillars(at(date), { splitZiHour: false, qiMethod: 1 });
  expect(all.slice(0, 2).join('')).toBe(pillars);
});

test('returns the lunar date and the pillars of a chart', () => {
  expect(chartLunarDate(at('2023-03-25'))).toEqual({
    leapPrefix: '闰',
    year: 2023,
    month: 2,
    monthName: '二',
    day: 4,
    dayName: '初四',
    dayOfYear: 62,
  });
  const late = at('2024-02-10 23:30');
  const day = (splitZiHour: boolean) =>
    chartPillars(late, { splitZiHour, qiMethod: 0 }).all.join('');
  expect(day(false)).toBe('甲辰丙寅乙巳丙子');
  expect(day(true)).toBe('甲辰丙寅甲辰丙子');
});
