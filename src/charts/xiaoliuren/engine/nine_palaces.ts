import { flyStarNumbers } from '../../../calendar_core/almanac/nine_stars';
import { mod } from '../../../calendar_core/core/numbers';
import type { XiaoliurenDaojiaGuaXiang } from './daojia';
import { DAOJIA_PALACES, PALACES, trigramOfPalaces } from './palaces';

/** A cell of 九宫法, which spreads the three palaces of a chart over nine. */
export interface JiugongCell {
  /** One of the six palaces. */
  liushen: string;
  /** The trigram of the row; only for 天宫, 人宫 and 地宫. */
  sangongjuxiang: string;
  /** The rank of the cell, from the ruler in the center to his servants. */
  junchenzuoshi: string;
  /** The star that has flown into the cell. */
  jiugongfeixing: string;
  bagua: string;
}

const STARS = ['贪狼', '巨门', '禄存', '文昌', '廉贞', '武曲', '破军', '左辅', '右弼'];
const TRIGRAMS = '巽离坤震中兑艮坎乾';
const RANKS = ['文臣', '文佐', '武佐', '文佐', '君', '武佐', '武佐', '文佐', '武臣'];

/**
 * Returns the nine cells in reading order. `centerStar` is the number of the star that rules the
 * time, 1 to 9.
 */
export function jiugongCells(chart: XiaoliurenDaojiaGuaXiang, centerStar: number): JiugongCell[] {
  const heaven = PALACES.indexOf(chart.tianGong);
  const earth = PALACES.indexOf(chart.diGong);
  const man = PALACES.indexOf(chart.renGong);
  // The outer cells run backwards from 天宫 and forwards from 地宫. 人宫 is in the center.
  const indexes = [
    heaven,
    earth + 3,
    heaven - 2,
    heaven - 1,
    man,
    earth + 1,
    earth + 2,
    heaven - 3,
    earth,
  ];
  const palaces = indexes.map((index) => DAOJIA_PALACES[mod(index, 6)]);
  const stars = flyStarNumbers(centerStar);
  /**
   * 天宫, 人宫 and 地宫 are the first cell of the first row, the second of the second and the third
   * of the third.
   */
  const trigramOfRow = (cell: number) => {
    const row = Math.floor(cell / 3);
    if (cell % 3 !== row) return '';
    return trigramOfPalaces(...palaces.slice(3 * row, 3 * row + 3));
  };
  return palaces.map(({ name }, cell) => ({
    liushen: name,
    sangongjuxiang: trigramOfRow(cell),
    junchenzuoshi: RANKS[cell],
    jiugongfeixing: STARS[stars[cell] - 1],
    bagua: TRIGRAMS[cell],
  }));
}
