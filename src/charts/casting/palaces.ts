/** The nine palaces as boards show them: row by row, south at the top. */
export const PALACE_NAMES = ['巽宫', '离宫', '坤宫', '震宫', '中宫', '兑宫', '艮宫', '坎宫', '乾宫'];
