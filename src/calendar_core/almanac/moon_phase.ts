import type { SolarDate } from '../core/civil';
import { LunarDate } from '../core/lunar';
import { round } from '../core/numbers';

/** How far the moon has come: 0 to 100 on the way to the full moon, then once more from near 0 to 100 until it is gone. */
export function moonPhasePercent(date: SolarDate) {
  const { day, lunarMonth } = LunarDate.ofSolarDate(date);
  if (day < 15) return round(((day - 1) / 15) * 100);
  if (day <= 16) return 100;
  return round(((day - 16) / (lunarMonth.dayCount - 16)) * 100);
}
