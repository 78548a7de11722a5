import { autorun } from 'mobx';
import { expect, test, vi } from 'vitest';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { ShownMoment, type StepUnit } from './shown_moment';

test.each<[string, StepUnit, number, string | undefined]>([
  ['2025-01-31 10:20', 'firstOfMonth', 1, '2025-02-01 10:20'],
  ['2025-12-09 10:20', 'firstOfMonth', 1, '2026-01-01 10:20'],
  ['2025-01-31 10:20', 'month', 1, '2025-03-03 10:20'],
  ['2024-01-31 10:20', 'month', 1, '2024-03-02 10:20'],
  ['2025-03-31 10:20', 'month', -1, '2025-03-03 10:20'],
  ['2024-02-29 10:20', 'year', 1, '2025-03-01 10:20'],
  ['1582-10-04 23:20', 'hour', 1, '1582-10-15 00:20'],
  ['0001-01-09 10:20', 'firstOfMonth', -1, undefined],
  ['9999-12-31 23:30', 'day', 1, undefined],
])('moving from %s by %s (%d) leads to %s', (from, unit, steps, to) => {
  const moment = new ShownMoment(LocalDateTime.parse(from), unit);
  expect(moment.after(steps)?.minuteText).toBe(to);
  moment.step(steps);
  expect(moment.time.minuteText).toBe(to ?? LocalDateTime.parse(from).minuteText);
});

test('follows the clock until a moment is selected, and again after 今', () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 58) });
  const moment = new ShownMoment();
  const times: string[] = [];
  const close = autorun(() => times.push(moment.time.minuteText));
  const leaveOpen = (minutes: number) => vi.advanceTimersByTime(minutes * 60_000);
  leaveOpen(2);
  moment.step(1);
  leaveOpen(2);
  moment.showNow();
  expect(times).toEqual([
    '2026-12-31 23:58',
    '2026-12-31 23:59',
    '2027-01-01 00:00',
    '2027-01-02 00:00',
    '2027-01-01 00:02',
  ]);
  close();
  vi.useRealTimers();
});

test.each([
  ['2024-12-30', 53],
  ['2025-01-01', 1],
  ['2025-01-05', 1],
  ['2025-01-06', 2],
  ['2012-12-31', 54],
])('%s is in week %d of its year', (date, week) => {
  expect(LocalDateTime.parse(date).date.weekOfYear).toBe(week);
});
