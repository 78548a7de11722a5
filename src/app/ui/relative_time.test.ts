import { expect, test } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { relativeTime } from './relative_time';

test.each([
  [-5, '刚刚'],
  [59, '刚刚'],
  [60, '1分钟前'],
  [3599, '59分钟前'],
  [5 * 3600, '5小时前'],
  [24 * 3600, '1天前'],
  [7 * 24 * 3600 - 1, '6天前'],
  [7 * 24 * 3600, '3月7日'],
  [80 * 24 * 3600, '2024年12月24日'],
])('formats a time %i seconds ago as %s', (seconds, text) => {
  const now = LocalDateTime.parse('2025-03-14 12:00');
  expect(relativeTime(now.plusSeconds(-seconds), now)).toBe(text);
});
