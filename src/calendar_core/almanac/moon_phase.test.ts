import { expect, test } from 'vitest';
import { LunarDate } from '../core/lunar_date';
import { moonPhase, moonPhasePercent, moonProgress, moonRotationAngle } from './moon_phase';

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

test("turns the moon's image up to the full moon, and back", () => {
  const eighthTurns = [1, 8, 15, 16, 29].map((day) => {
    const angle = moonRotationAngle(LunarDate.of(2024, 1, day).toSolarDate());
    return Math.abs(angle / (Math.PI / 4));
  });
  expect(eighthTurns).toEqual([0, 0.5, 1, 1, 0].map((turn) => expect.closeTo(turn, 9)));
});
