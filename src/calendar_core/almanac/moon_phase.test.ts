import { expect, test } from 'vitest';
import { SolarDate } from '../core/civil';
import { LunarDate } from '../core/lunar';
import { moonInEvening, moonPhase, moonPhasePercent, moonProgress } from './moon_phase';

test.each([
  // 正月 2024 has 29 days, 二月 has 30
  [1, 1, '朔', 0, 0],
  [1, 8, '上弦', 0.47, 47],
  [1, 14, '小望', 0.87, 87],
  [1, 15, '望', 1, 100],
  [1, 16, '既望', 1, 100],
  [1, 17, '立待', 1.08, 8],
  [1, 29, '晓', 2, 100],
  [2, 17, '立待', 1.07, 7],
  [2, 30, '晦', 2, 100],
])('the moon on day %2$i of month %1$i', (month, day, name, progress, percent) => {
  const date = LunarDate.of(2024, month, day).toSolarDate();
  expect(moonPhase(date).name).toBe(name);
  expect(moonProgress(date)).toBeCloseTo(progress, 2);
  expect(moonPhasePercent(moonProgress(date))).toBe(percent);
});

test.each([
  // The evenings closest to a quarter, a full and a new moon: 23:01, 21:19 and 20:25 on Chinese clocks
  [SolarDate.of(2024, 2, 16), 0.5],
  [SolarDate.of(2025, 11, 5), 1],
  [SolarDate.of(2025, 10, 21), 2],
])('the moon in the evening of %s', (date, phase) => {
  expect(Math.abs(moonInEvening(date) - phase)).toBeLessThan(0.02);
});
