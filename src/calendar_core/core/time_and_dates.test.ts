import { afterEach, expect, test, vi } from 'vitest';
import { LocalDateTime } from './local_date_time';
import { SolarDate, SolarMonth, SolarWeek } from './solar_date';

test.each([
  [() => SolarDate.of(1582, 10, 10), 'illegal solar day: 1582-10-10'],
  [() => SolarDate.of(1582, 10, 32), 'illegal solar day: 1582-10-32'],
  [() => SolarDate.of(2023, 2, 29), 'illegal solar day: 2023-2-29'],
  [() => SolarDate.of(1700, 2, 29), 'illegal solar day: 1700-2-29'],
  [() => SolarDate.of(2024, 13, 0), 'illegal solar day: 2024-13-0'],
  [() => SolarDate.of(2024, 13, 1), 'illegal solar month: 13'],
  [() => SolarDate.of(0, 1, 1), 'illegal solar year: 0'],
  [() => SolarDate.of(10000, 1, 1), 'illegal solar year: 10000'],
  [() => SolarDate.of(9999, 12, 31).addDays(1), 'illegal solar year: 10000'],
  [() => SolarMonth.of(1, 1).step(-1), 'illegal solar year: 0'],
  [() => LocalDateTime.of(2023, 2, 30, 24, 60), 'illegal hour: 24'],
  [() => LocalDateTime.parse('2024-01-01 12:60'), 'illegal minute: 60'],
  [() => LocalDateTime.parse('next Tuesday'), 'illegal date-time: next Tuesday'],
  [() => SolarWeek.of(2024, 2, 5), 'illegal solar week index: 5 in month: 2024年2月'],
])('rejects invalid dates and times: %#', (make, message) => {
  expect(make).toThrow(message);
});

test('switches from the Julian to the Gregorian calendar in October 1582', () => {
  const lastJulianDay = SolarDate.of(1582, 10, 4);
  expect(lastJulianDay.addDays(1).text).toBe('1582年10月15日');
  expect(lastJulianDay.addDays(1).weekdayName).toBe('五');
  expect(SolarMonth.of(1582, 10)).toMatchObject({ dayCount: 21, weekCount: 3 });
  expect(SolarMonth.of(2025, 3).weekCount).toBe(6); // from a Saturday to a Monday
  expect(SolarDate.of(1500, 2, 29).addDays(1).text).toBe('1500年3月1日');
  expect(SolarDate.of(1, 1, 1).julianDay).toBe(1721423.5);
});

test.each([
  ['2024-05-01', '2024-05-01T00:00:00.000'],
  ['2024-05-01 13:45', '2024-05-01T13:45:00.000'],
  ['2024-05-01T13:45:30.123456', '2024-05-01T13:45:30.123456'],
  ['2024-05-01T13:45:30.5', '2024-05-01T13:45:30.500'],
  ['2024-05-01T20:45:30Z', '2024-05-02T04:45:30.000'],
  ['2024-05-01T13:45:30+09:30', '2024-05-01T12:15:30.000'],
  ['987-03-05 07:04:09', '0987-03-05T07:04:09.000'],
  // This clock time was skipped by daylight saving time.
  ['1990-04-15 02:30', '1990-04-15T02:30:00.000'],
])('parses %s', (text, stored) => {
  expect(LocalDateTime.parse(text).toIso()).toBe(stored);
});

test.each([
  ['America/New_York', '2023-12-31 21:00'],
  ['Asia/Kolkata', '2024-01-01 07:30'],
])('returns the time in China and the time of the device in %s', (zone, own) => {
  vi.stubEnv('TZ', zone);
  vi.setSystemTime(Date.UTC(2024, 0, 1, 2));
  expect([LocalDateTime.now(), LocalDateTime.nowOnDevice()].map(String)).toEqual([
    '2024-01-01 10:00',
    own,
  ]);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test('adds and subtracts time across midnight and years', () => {
  const newYear = LocalDateTime.parse('2000-01-01');
  expect(String(newYear.plusSeconds(-1))).toBe('1999-12-31 23:59:59');
  expect(newYear.secondsSince(newYear.plusDays(-366))).toBe(366 * 86400);
  expect(LocalDateTime.ofInstant(newYear.instant)).toEqual(newYear);
  expect(newYear.instant).toBe(Date.UTC(1999, 11, 31, 16));
  expect(String(LocalDateTime.ofJulianDay(2451544.5 - 0.4 / 86400))).toBe('2000-01-01 00:00');
});
