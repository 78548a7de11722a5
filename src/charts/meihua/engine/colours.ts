import type { FiveElement } from '../../../calendar_core/core/cycle';
import type { WangShuai } from './hexagram_set';

/** A trigram has the colour of its element. */
export const trigramColors: Record<FiveElement, string> = {
  金: '#FFD700',
  火: '#FF4500',
  木: '#00EE76',
  水: '#1E90FF',
  土: '#8B4500',
};

/** The tint behind the word that tells a trigram's strength. */
export const wangShuaiColors: Record<WangShuai, string> = {
  旺: '#FFEBEE',
  相: '#E8F5E9',
  休: '#F3E5F5',
  囚: '#FFFDE7',
  死: '#F5F5F5',
};
