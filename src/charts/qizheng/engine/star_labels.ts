import { EarthlyBranch } from '../../../calendar_core/core/cycle';
import { horseBranch } from '../../rules/horse_branch';
import type { QizhengChart } from './chart';
import { nayinOfYear } from './palace_shensha';
import type { QizhengSettings } from './settings';
import {
  FURTHER_STEM_ROWS,
  GUOLAO_ROWS,
  type LabelRow,
  LIFE_PALACE_ROWS,
  TIANGUAN_ROWS,
  YEAR_BRANCH_ROWS,
} from './star_label_rows';
import { BODIES, branchAt, branchIndex, branchLord, prosperityBranch, stemIndex } from './tables';

/** A label with the body that carries it. */
type Label = readonly [label: string, body: string];

const HARDSHIP_BODIES = '金金日日月月火罗水孛木炁';
const LIFE_BRANCH_BODIES = '水土木木土火火土金金土水';

const rowsAt = (rows: readonly LabelRow[], value: number): Label[] =>
  rows.map(([label, bodies]) => [label, bodies[value]]);

const usesTianguan = ({ huayaoMethod, huayaoTenGods }: QizhengSettings) => huayaoTenGods || huayaoMethod === '天官化曜';

/** Labels by the branch opposite the palace of life. */
const gradeLabel = (lifeBranch: string): Label => ['科甲', branchLord(branchAt(branchIndex(lifeBranch) + 6))];

const yearLabels = (pillars: readonly string[]): Label[] => [
  ['寿元', nayinOfYear(pillars)[2]],
  ['禄元', branchLord(prosperityBranch(stemIndex(pillars[0])))],
  ['马元', branchLord(horseBranch(EarthlyBranch.named(pillars[1])).name)],
];

const hardshipLabel = (pillars: readonly string[]): Label => ['值难', HARDSHIP_BODIES[branchIndex(pillars[3])]];

function lifeLabels(yearStem: string, lifeBranch: string): Label[] {
  const life = branchIndex(lifeBranch);
  const labels = rowsAt(LIFE_PALACE_ROWS, stemIndex(yearStem) * 12 + life);
  return [...labels.slice(0, 3), ['地纬', LIFE_BRANCH_BODIES[life]], ...labels.slice(3)];
}

/** 化曜: the labels of each of the eleven bodies. */
export function starLabels(pillars: readonly string[], settings: QizhengSettings, lifeBranch: string): string[][] {
  const stemRows = usesTianguan(settings)
    ? [...TIANGUAN_ROWS, ...GUOLAO_ROWS, ...FURTHER_STEM_ROWS.slice(1)]
    : [...GUOLAO_ROWS, ...TIANGUAN_ROWS, ...FURTHER_STEM_ROWS];
  const labels = [
    ...rowsAt(stemRows, stemIndex(pillars[0])),
    gradeLabel(lifeBranch),
    ...rowsAt(YEAR_BRANCH_ROWS, branchIndex(pillars[1])),
    ...yearLabels(pillars),
    hardshipLabel(pillars),
    ...lifeLabels(pillars[0], lifeBranch),
  ];
  return BODIES.map((name) => labels.filter(([, body]) => body === name).map(([label]) => label));
}

/** 28 rows of a label, its body at birth and its body at the second moment. */
export function starLabelRows({ birth, second, settings, life }: QizhengChart): string[][] {
  const changing = (pillars: readonly string[]): Label[] => [
    ...rowsAt(usesTianguan(settings) ? TIANGUAN_ROWS : GUOLAO_ROWS, stemIndex(pillars[0])),
    ...rowsAt(YEAR_BRANCH_ROWS, branchIndex(pillars[1])),
    gradeLabel(life.palace),
    ...yearLabels(pillars),
    hardshipLabel(pillars),
    ...lifeLabels(birth.pillars[0], life.palace),
  ];
  const later = changing(second.pillars);
  return changing(birth.pillars).map(([label, body], index) => [label, body, later[index][1]]);
}
