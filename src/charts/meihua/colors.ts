import type { WangShuai } from './engine/hexagram_set';

/** Background of the label for a trigram's strength. */
export const wangShuaiColors: Record<WangShuai, string> = {
  旺: '#FFEBEE',
  相: '#E8F5E9',
  休: '#F3E5F5',
  囚: '#FFFDE7',
  死: '#F5F5F5',
};
