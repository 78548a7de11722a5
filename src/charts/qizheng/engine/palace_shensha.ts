import { BRANCHES } from '../../../calendar_core/core/cycle';
import { mod } from '../../../calendar_core/core/numbers';
import type { FourPillars } from '../../../calendar_core/core/pillars';
import type { MansionPalaceDegree } from './chart_system';
import type { DayOrNight } from './life_body';
import { qizhengShenshaItems } from './setting_items';
import { type SwitchStates, shenshaEnabled } from './settings';
import { SHENSHA_RULES, type ShenshaFacts } from './shensha_rules';
import { branchIndex } from './tables';

/**
 * 十二长生, the stages of an element's life from birth to conception. Short names are padded to the
 * same width.
 */
const TWELVE_STAGES = [
  '长生',
  '沐浴',
  '冠带',
  '临官',
  '帝旺',
  '衰 ',
  '病 ',
  '死 ',
  '墓 ',
  '绝 ',
  '胎 ',
  '养 ',
];
/** The branch of 长生 by the element of the year's nayin. */
const STAGE_STARTS: Readonly<Record<string, string>> = {
  金: '巳',
  木: '亥',
  火: '寅',
  水: '申',
  土: '申',
};

const idOf = new Map(qizhengShenshaItems.map(({ id, label }) => [label, id]));
const ALL_SHENSHA = SHENSHA_RULES.flatMap(([names, place]) =>
  names.split(' ').map((name) => ({ name, id: idOf.get(name)!, place })),
);

/** Returns the shensha in each branch's palace, 子 to 亥, in the order in which they are placed. */
export function palaceShensha(
  { yearPillar, monthPillar, hourPillar }: FourPillars,
  bodies: readonly MansionPalaceDegree[],
  switches: SwitchStates,
  dayOrNight: DayOrNight,
): string[][] {
  const palaces: string[][] = BRANCHES.map(() => []);
  const place = (branch: number, name: string) => palaces[mod(branch, 12)].push(name);
  if (shenshaEnabled(switches, 'zhangsheng')) {
    const start = branchIndex(STAGE_STARTS[yearPillar.nayin[2]]);
    for (const [step, name] of TWELVE_STAGES.entries()) place(start + step, name);
  }
  const facts: ShenshaFacts = {
    stem: yearPillar.stem.index,
    branch: yearPillar.branch.index,
    pillar: yearPillar.index,
    month: monthPillar.branch.index,
    hour: hourPillar.branch.index,
    luminary: branchIndex(bodies[dayOrNight === '昼' ? 0 : 1].palace),
  };
  for (const shensha of ALL_SHENSHA) {
    if (shenshaEnabled(switches, shensha.id)) place(shensha.place(facts), shensha.name);
  }
  return palaces;
}
