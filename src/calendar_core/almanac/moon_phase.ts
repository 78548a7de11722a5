import { LunarDate } from '../core/lunar_date';
import { round } from '../core/numbers';
import type { SolarDate } from '../core/solar_date';
import { moonPhases } from '../data/moon_phases';

// The almanac derives the phase from the lunar day, not from the moon's position.

export function moonPhase(date: SolarDate) {
  const { day } = LunarDate.ofSolarDate(date);
  return moonPhases.findLast((phase) => phase.fromDay <= day)!;
}

/** Returns 0 at the new moon, 1 at the full moon and 2 at the end of the month. */
export function moonProgress(date: SolarDate) {
  const { day, lunarMonth } = LunarDate.ofSolarDate(date);
  if (day < 15) return (day - 1) / 15;
  return day <= 16 ? 1 : 1 + (day - 16) / (lunarMonth.dayCount - 16);
}

/** Returns the completed percentage of the waxing or waning half. */
export function moonPhasePercent(progress: number) {
  return round((progress > 1 ? progress - 1 : progress) * 100);
}

/** Returns the rotation of the moon's image in radians, which is greatest at the full moon. */
export function moonRotationAngle(date: SolarDate) {
  const { day, lunarMonth } = LunarDate.ofSolarDate(date);
  const turned = day <= 15 ? (day - 1) / 14 : 1 - (day - 16) / (lunarMonth.dayCount - 16);
  return (-Math.PI / 4) * turned;
}
