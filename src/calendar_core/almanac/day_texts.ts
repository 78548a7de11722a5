import { type Ganzhi, HeavenlyStem } from '../core/cycle';
import { mansionVerses, pentadNames } from '../data/day_verses';
import type { AlmanacLunarDate } from './almanac_lunar_date';
import { mansionOfDay } from './day_attributes';

/** Returns the pair that a pillar clashes with: (戊午)马 for 甲子. */
export function clashText(pillar: Ganzhi) {
  const branch = pillar.branch.step(6);
  return `(${pillar.stem.step(4).name}${branch.name})${branch.zodiac}`;
}

/** Returns the direction of 煞, harm. */
export function clashDirection(pillar: Ganzhi) {
  return '南东北西'[pillar.branch.index % 4];
}

/**
 * Returns the births that a day favors: those under the branch in which its stem prospers (禄), and
 * those whose stem prospers in its branch: 寅命互禄 癸命进禄 for 甲子.
 */
export function salaryText({ stem, branch }: Ganzhi) {
  const prosperingStems = HeavenlyStem.all.filter((other) => other.prosperityBranch === branch);
  const branchText = `${stem.prosperityBranch}命互禄`;
  return prosperingStems.length > 0
    ? `${branchText} ${prosperingStems.join(',')}命进禄`
    : branchText;
}

/** Returns the pentad, five days of a term: 立春 初候. */
export function termAndPentadText(date: AlmanacLunarDate) {
  return `${date.currentTerm.name} ${['初候', '二候', '三候'][pentadIndex(date)]}`;
}

/** Returns the natural event of the pentad: 东风解冻. */
export function pentadName(date: AlmanacLunarDate) {
  return pentadNames[date.currentTerm.index * 3 + pentadIndex(date)];
}

export function mansionVerse(date: AlmanacLunarDate) {
  return mansionVerses[mansionOfDay(date.solar.date.dayNumber).name];
}

function pentadIndex(date: AlmanacLunarDate) {
  return Math.min(2, Math.floor((date.solar.date.dayNumber - date.currentTerm.dayNumber) / 5));
}
