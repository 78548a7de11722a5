import type { Ganzhi } from '../../calendar_core/core/cycle';

/** "甲午旬 辰巳空": the head of a day's ten and the two branches that it leaves out. */
export const voidBranchesText = (day: Ganzhi) => `${day.xunShou.name}旬 ${day.xunKong.join('')}空`;
