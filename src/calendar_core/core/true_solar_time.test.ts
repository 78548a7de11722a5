import { expect, test } from 'vitest';
import { LocalDateTime } from './local_date_time';
import { trueSolarTime } from './true_solar_time';

test.each([
  ['2024-11-03 12:00', 120, '2024-11-03 12:16'],
  ['2024-02-11 12:00', 120, '2024-02-11 11:45'],
  ['2024-11-03 12:00', 87.6, '2024-11-03 10:06'],
  ['2024-11-03 00:10', 87.6, '2024-11-02 22:16'],
  ['2024-11-03 23:50', 131, '2024-11-04 00:50'],
])('%s at %f° east is %s in solar time', (clock, longitude, sun) => {
  expect(trueSolarTime(LocalDateTime.parse(clock), longitude).minuteText).toBe(sun);
});
