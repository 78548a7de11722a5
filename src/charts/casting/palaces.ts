/** The nine palaces in display order: row by row, with south at the top. */
export const PALACE_NAMES = [
  '巽宫',
  '离宫',
  '坤宫',
  '震宫',
  '中宫',
  '兑宫',
  '艮宫',
  '坎宫',
  '乾宫',
];
