import type { Ganzhi } from '../../calendar_core/core/cycle';

/** "甲午旬 辰巳空": the first of a day's ten pairs, and the two branches that they leave out. */
export const voidBranchesText = (day: Ganzhi) => `${day.xunShou.name}旬 ${day.xunKong.join('')}空`;
