import { EarthlyBranch, type Ganzhi, type HeavenlyStem } from '../../calendar_core/core/cycle';
import { mod } from '../../calendar_core/core/numbers';

// Rules shared by all 六壬 plates. They have the twelve branches twice: on the fixed earth plate,
// and on the heaven plate, which is rotated until the branch of the sun's month is above that of
// the hour. It is then `turn` branches ahead. Four pairs of branches above one another are the
// lessons (课). The transmissions (传) are derived from them: three branches for the beginning, the
// course and the end of a matter. Twelve generals (将) are on the heaven plate.

const LODGINGS = [...'寅辰巳未巳未申戌亥丑'].map((name) => EarthlyBranch.named(name));

/** Returns 寄宫, the branch that represents a stem, since plates have no stems. */
export const stemLodging = (stem: HeavenlyStem) => LODGINGS[stem.index];

/** A branch of the heaven plate over one of the earth plate. */
export interface Lesson {
  upper: EarthlyBranch;
  lower: EarthlyBranch;
  /** The day's stem, which `lower` represents in 第一课. */
  stem?: HeavenlyStem;
}

/** 第四课 comes first. */
export function fourLessons({ stem, branch }: Ganzhi, turn: number): Lesson[] {
  const over = (lower: EarthlyBranch) => ({ lower, upper: lower.step(turn) });
  const first = over(stemLodging(stem));
  const third = over(branch);
  return [over(third.upper), third, over(first.upper), { ...first, stem }];
}

/** 甲戊庚牛羊: the branches of the noble (贵人) for the stems from 甲 on, by day and by night. */
export const NOBLE_BRANCHES = ['丑子亥亥丑子丑午巳巳', '未申酉酉未申未寅卯卯'] as const;

/** From 卯 to 申. */
export const isDayHour = (hour: EarthlyBranch) => hour.index >= 3 && hour.index <= 8;

/** Returns the numbers of the generals on the heaven branches from 子 on, 0 for the noble. */
export function generalsFrom(noble: EarthlyBranch, turn: number) {
  const place = noble.step(-turn).index;
  const direction = place >= 5 && place <= 10 ? -1 : 1;
  return EarthlyBranch.all.map((branch) => mod((branch.index - noble.index) * direction, 12));
}

/** Returns 遁干, the stem of a branch within the day's ten. Undefined for the two void branches. */
export function pairedStem(branch: EarthlyBranch, { xunShou }: Ganzhi): HeavenlyStem | undefined {
  const steps = mod(branch.index - xunShou.branch.index, 12);
  return steps < 10 ? xunShou.stem.step(steps) : undefined;
}
