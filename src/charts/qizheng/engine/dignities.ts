import type { ChartBody } from './placement';
import { BODIES, MANSION_LORDS, mansionLord } from './tables';

/**
 * Dignities of the bodies by position: at home (垣, 庙), strong (旺), glad (乐, 喜), angry (怒), in
 * a mansion of their own (殿).
 */
export interface DignityTables {
  /** The marks of each of the eleven bodies, then an empty list. */
  readonly marks: readonly (readonly string[])[];
  /** 同躔: names of the bodies in the mansions of 水 木 金 土 日 月 火. */
  readonly elementGroups: readonly (readonly string[])[];
  /** The other members of each body's group. */
  readonly groupFellows: readonly (readonly string[])[];
}

/** Branch and mark, for each of the eleven bodies. */
const DIGNITIES = [
  '午垣 午庙 巳旺 戌旺 午乐 辰乐 寅喜',
  '未垣 戌庙 酉旺 未乐 卯喜 亥喜',
  '申垣 巳垣 午庙 申旺 巳旺 子旺 申乐 巳乐 辰喜 戌怒',
  '酉垣 辰垣 酉庙 辰庙 午旺 亥旺 酉乐 辰乐 巳喜 寅怒',
  '卯垣 戌垣 卯庙 丑旺 卯乐 申喜 丑喜 酉怒',
  '寅垣 亥垣 亥庙 未旺 寅乐 亥乐 未喜 子怒',
  '丑垣 子垣 丑庙 子庙 辰旺 卯旺 丑乐 子乐 午喜 巳怒',
  '巳庙 亥庙 卯旺 寅旺 戌旺 卯乐 子喜',
  '午庙 寅庙 卯旺 戌喜',
  '未庙 巳旺 寅旺 子乐 酉乐 亥喜',
  '申庙 丑旺 亥旺 戌喜',
].map((row) => row.split(' '));

export function computeDignities(bodies: readonly ChartBody[]): DignityTables {
  const marks = BODIES.map((body, index) => {
    const { palace, mansion } = bodies[index];
    const earned = DIGNITIES[index].filter(([branch]) => branch === palace).map(([, mark]) => mark);
    return mansionLord(mansion) === body ? ['殿', ...earned] : earned;
  });
  const bodiesInMansionsOf = (lord: string) =>
    bodies.filter(({ mansion }) => mansionLord(mansion) === lord).map(({ name }) => name);
  return {
    marks: [...marks, []],
    elementGroups: MANSION_LORDS.map(bodiesInMansionsOf),
    groupFellows: bodies.map(({ name, mansion }) => {
      const group = bodiesInMansionsOf(mansionLord(mansion));
      return group.filter((other) => other !== name);
    }),
  };
}
