import { EarthlyBranch } from '../../../calendar_core/core/cycle';
import { mod } from '../../../calendar_core/core/numbers';
import type { PalaceName } from './palaces';

/** Palaces and trigrams of the eight directions, clockwise. 留连 is at the four corners. */
const DIRECTIONS = ['大安震', '留连巽', '速喜离', '留连坤', '赤口兑', '留连乾', '小吉坎', '留连艮'];

/** The first direction of each palace's ring; that of 空亡 is the last corner. */
const FIRST_DIRECTIONS: Record<PalaceName, number> = {
  大安: 0,
  留连: 1,
  速喜: 2,
  赤口: 4,
  小吉: 6,
  空亡: 7,
};

/** The cell of each branch from 子 on, clockwise from the top left. 午 is at the top. */
const HOUR_CELLS = [5, 6, 6, 7, 0, 0, 1, 2, 2, 3, 4, 4];

/**
 * Returns the eight cells of a ring, clockwise from the top left. 天宫 forms the outer ring, 人宫
 * the inner one.
 */
export function eightDirections(palace: PalaceName, shiChen: string) {
  const start = FIRST_DIRECTIONS[palace] - HOUR_CELLS[EarthlyBranch.named(shiChen[0]).index];
  return DIRECTIONS.map((_, cell) => {
    const direction = DIRECTIONS[mod(start + cell, 8)];
    return { palace: direction.slice(0, 2), trigram: direction[2] };
  });
}
