import { Ganzhi } from '../core/cycle';
import type { LocalDateTime } from '../core/local_date_time';
import { LunarDate } from '../core/lunar_date';
import { dayPillar, hourPillar } from '../core/pillars';
import { type EnergyBand, energyBandTable, provinceOffsets } from '../data/energy';

/** The time scales of stars and energies. */
export const TIME_SCALES = [
  { value: 'year', label: '流年' },
  { value: 'month', label: '流月' },
  { value: 'day', label: '流日' },
  { value: 'hour', label: '流时' },
] as const;
export type TimeScale = (typeof TIME_SCALES)[number]['value'];

const STEM_WEIGHTS = [3, 2, 5, 4, 1, -1, -2, -3, -4, -5];
const BRANCH_WEIGHTS = [-4, -1, 3, 2, 1, 4, 5, 3, -2, -3, -1, -5];

/**
 * Returns the energy of a time, shown as heat and cold on the page 万年天气能量: the weights of its
 * pillars down to a scale. A balance of 1 counts stems fully and branches by half, a balance of 0
 * the reverse. Year and month are lunar.
 */
export function pillarScore(time: LocalDateTime, scale: TimeScale, balance: number) {
  const month = LunarDate.ofSolarDate(time.date).lunarMonth;
  const pillars = [
    Ganzhi.ofYearNumber(month.year),
    month.pillar,
    dayPillar(time.date),
    hourPillar(time),
  ];
  const count = TIME_SCALES.findIndex(({ value }) => value === scale) + 1;
  let stems = 0;
  let branches = 0;
  for (const { stem, branch } of pillars.slice(0, count)) {
    stems += STEM_WEIGHTS[stem.index];
    branches += BRANCH_WEIGHTS[branch.index];
  }
  // An integer, so that rounding errors don't move a score off a boundary.
  const percent = Math.round(balance * 100);
  return (stems * (100 + percent) + branches * (200 - percent)) / 200;
}

/**
 * Returns the band of a score. A score on a boundary belongs to the hotter band, one below all
 * bands to the last.
 */
export function energyBand(scale: TimeScale, score: number): EnergyBand {
  const bands = energyBandTable[scale];
  return bands.find((band) => score >= band.lower) ?? bands[bands.length - 1];
}

/** Returns what a province adds to the country's score. Accepts full and short names. */
export function provinceOffset(province: string) {
  return provinceOffsets.find(([provinces]) => provinces.includes(province.slice(0, 2)))?.[1] ?? 0;
}
