import { EarthlyBranch, type Ganzhi, type HeavenlyStem } from '../../calendar_core/core/cycle';
import { mod } from '../../calendar_core/core/numbers';

// What every 六壬 plate goes by. It has the twelve branches twice: on the earth plate, which rests, and on the heaven
// plate, which is turned over it until the branch of the sun's month stands over that of the hour. It is `turn` branches
// ahead then. Four pairs of branches one over the other are the lessons (课). From them come the transmissions (传),
// three branches for how a matter begins, goes on and ends. Twelve generals (将) ride the heaven plate.

const LODGINGS = [...'寅辰巳未巳未申戌亥丑'].map((name) => EarthlyBranch.named(name));

/** 寄宫: the branch in which a stem lodges, since a plate has no place for stems. */
export const stemLodging = (stem: HeavenlyStem) => LODGINGS[stem.index];

/** A branch of the heaven plate over one of the earth plate. */
export interface Lesson {
  upper: EarthlyBranch;
  lower: EarthlyBranch;
  /** In 第一课 the day's stem, which stands in `lower`. */
  stem?: HeavenlyStem;
}

/** 第四课 first. */
export function fourLessons({ stem, branch }: Ganzhi, turn: number): Lesson[] {
  const over = (lower: EarthlyBranch) => ({ lower, upper: lower.step(turn) });
  const first = over(stemLodging(stem));
  const third = over(branch);
  return [over(third.upper), third, over(first.upper), { ...first, stem }];
}

/** 甲戊庚牛羊: where the noble (贵人) stands for the stems from 甲 on, by day and by night. */
export const NOBLE_BRANCHES = ['丑子亥亥丑子丑午巳巳', '未申酉酉未申未寅卯卯'] as const;

/** From 卯 to 申 it is day. */
export const isDayHour = (hour: EarthlyBranch) => hour.index >= 3 && hour.index <= 8;

/** The generals that ride the heaven branches from 子 on, by their numbers; 0 is the noble. */
export function generalsFrom(noble: EarthlyBranch, turn: number) {
  const place = noble.step(-turn).index;
  const direction = place >= 5 && place <= 10 ? -1 : 1;
  return EarthlyBranch.all.map((branch) => mod((branch.index - noble.index) * direction, 12));
}

/** 遁干: the stem that a branch has within the day's ten; the two branches left out have none. */
export function stemWithinTen(branch: EarthlyBranch, { xunShou }: Ganzhi): HeavenlyStem | undefined {
  const steps = mod(branch.index - xunShou.branch.index, 12);
  return steps < 10 ? xunShou.stem.step(steps) : undefined;
}
