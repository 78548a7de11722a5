import type { FourPillars } from '../../../calendar_core/core/pillars';
import type { QizhengChart } from './chart';
import type { QizhengSettings } from './settings';
import {
  BRANCH_RULES,
  GUOLAO_RULES,
  type LabelFacts,
  type LabelRule,
  LIFE_RULES,
  OPPOSITE_RULE,
  PILLAR_RULES,
  STEM_RULES,
  TIANGUAN_RULES,
} from './star_label_rules';
import { BODIES, branchIndex } from './tables';

const usesTianguan = ({ huayaoMethod, huayaoTenGods }: QizhengSettings) =>
  huayaoTenGods || huayaoMethod === '天官化曜';

const labelFactsOf = (
  { yearPillar, monthPillar }: FourPillars,
  lifeBranch: string,
  lifeYear = yearPillar,
): LabelFacts => ({
  stem: yearPillar.stem.index,
  branch: yearPillar.branch.index,
  pillar: yearPillar.index,
  month: monthPillar.branch.index,
  life: branchIndex(lifeBranch),
  lifeStem: lifeYear.stem.index,
});

/** 化曜: the labels of each of the eleven bodies. */
export function starLabels(
  pillars: FourPillars,
  settings: QizhengSettings,
  lifeBranch: string,
): string[][] {
  const rules: readonly LabelRule[] = [
    ...(usesTianguan(settings)
      ? [...TIANGUAN_RULES, ...GUOLAO_RULES, ...STEM_RULES.slice(1)]
      : [...GUOLAO_RULES, ...TIANGUAN_RULES, ...STEM_RULES]),
    OPPOSITE_RULE,
    ...BRANCH_RULES,
    ...PILLAR_RULES,
    ...LIFE_RULES,
  ];
  const facts = labelFactsOf(pillars, lifeBranch);
  const labels = new Map<string, string[]>(BODIES.map((body) => [body, []]));
  for (const [label, bodyOf] of rules) labels.get(bodyOf(facts))?.push(label);
  return [...labels.values()];
}

/** 28 rows of a label, its body at birth and its body at the second moment. */
export function starLabelRows({ birth, second, settings, life }: QizhengChart): string[][] {
  const rules: readonly LabelRule[] = [
    ...(usesTianguan(settings) ? TIANGUAN_RULES : GUOLAO_RULES),
    ...BRANCH_RULES,
    OPPOSITE_RULE,
    ...PILLAR_RULES,
    ...LIFE_RULES,
  ];
  const { yearPillar } = birth.pillars;
  const natal = labelFactsOf(birth.pillars, life.palace, yearPillar);
  const passing = labelFactsOf(second.pillars, life.palace, yearPillar);
  return rules.map(([label, bodyOf]) => [label, bodyOf(natal), bodyOf(passing)]);
}
