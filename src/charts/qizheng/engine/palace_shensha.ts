import { BRANCHES, GANZHI_NAMES, NAYIN } from '../../../calendar_core/core/cycle';
import { mod } from '../../../calendar_core/core/numbers';
import type { MansionPalaceDegree } from './chart_system';
import type { DayOrNight } from './life_body';
import { qizhengShenshaItems } from './setting_items';
import { shenshaEnabled, type Toggles } from './settings';
import {
  MONTH_BRANCH_RULES,
  type ShenshaRule,
  YEAR_BRANCH_RULES,
  YEAR_PILLAR_RULES,
  YEAR_STEM_RULES,
} from './shensha_rules';
import { branchIndex, prosperityBranch, stemIndex } from './tables';

/** The seven short names keep a blank, so that all are two characters wide. */
const TWELVE_STAGES = ['长生', '沐浴', '冠带', '临官', '帝旺', '衰 ', '病 ', '死 ', '墓 ', '绝 ', '胎 ', '养 '];
/** Where 长生 stands for the element of the year's 纳音. */
const STAGE_STARTS: Readonly<Record<string, string>> = { 金: '巳', 木: '亥', 火: '寅', 水: '申', 土: '申' };
const GUAQI_STARTS = '亥申寅酉子午卯巳亥申';

const shenshaNames = new Map(qizhengShenshaItems.map(({ id, label }) => [id, label]));

/** 海中金 for 甲子. */
export function nayinOfYear(pillars: readonly string[]): string {
  const year = GANZHI_NAMES.indexOf(pillars[0] + pillars[1]);
  if (year < 0) throw new RangeError(`yearPillar is not one of the sixty: ${pillars[0]}${pillars[1]}`);
  return NAYIN[year >> 1];
}

/** The names that stand in the palace of each branch, 子 to 亥, in the order in which they are placed. */
export function palaceShensha(
  pillars: readonly string[],
  places: readonly MansionPalaceDegree[],
  choice: Toggles,
  dayOrNight: DayOrNight,
): string[][] {
  const [yearStem, yearBranch, , monthBranch, , , , hourBranch] = pillars;
  const palaces: string[][] = BRANCHES.map(() => []);
  const place = (branch: number, name: string) => palaces[mod(branch, 12)].push(name);
  const placeBy = (rules: readonly ShenshaRule[], value: number) => {
    for (const [key, branches] of rules) {
      if (!shenshaEnabled(choice, key)) continue;
      const branch = key === 'guaqi' ? guaqiBranch(yearStem, places, dayOrNight) : branches[value];
      place(branchIndex(branch), shenshaNames.get(key)!);
    }
  };

  const element = nayinOfYear(pillars)[2];
  if (shenshaEnabled(choice, 'zhangsheng')) {
    TWELVE_STAGES.forEach((name, index) => {
      place(branchIndex(STAGE_STARTS[element]) + index, name);
    });
  }
  placeBy(YEAR_STEM_RULES, stemIndex(yearStem));
  placeBy(YEAR_PILLAR_RULES, GANZHI_NAMES.indexOf(yearStem + yearBranch));
  if (shenshaEnabled(choice, 'doushao')) place(branchIndex(monthBranch) + branchIndex(hourBranch) + 2, '斗杓');
  placeBy(YEAR_BRANCH_RULES, branchIndex(yearBranch));
  placeBy(MONTH_BRANCH_RULES, branchIndex(monthBranch));
  return palaces;
}

/** 卦气 goes by the sun of a day birth and by the moon of a night birth. */
function guaqiBranch(yearStem: string, places: readonly MansionPalaceDegree[], dayOrNight: DayOrNight) {
  const stem = stemIndex(yearStem);
  const luminary = branchIndex(places[dayOrNight === '昼' ? 0 : 1].palace);
  return prosperityBranch(stem + mod(branchIndex(GUAQI_STARTS[stem]) - luminary, 12));
}
