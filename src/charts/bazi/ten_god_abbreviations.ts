import type { TenGod } from '../../calendar_core/core/cycle';

/** One-character names, for places without room for two. */
// biome-ignore format: rows of a table
export const TEN_GOD_ABBREVIATIONS: Record<TenGod, string> = {
  比肩: '比', 劫财: '劫', 食神: '食', 伤官: '伤', 偏财: '才',
  正财: '财', 七杀: '杀', 正官: '官', 偏印: '枭', 正印: '印',
};
