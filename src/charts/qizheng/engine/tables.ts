import { BRANCHES, EarthlyBranch } from '../../../calendar_core/core/cycle';
import { mod } from '../../../calendar_core/core/numbers';
import { SOLAR_TERMS } from '../../../calendar_core/core/solar_term';

/**
 * The branches of the palaces from longitude 0, the March equinox, on. They run against the order
 * of the branches.
 */
export const PALACES = [...'戌酉申未午巳辰卯寅丑子亥'];
/** The areas of life of the palaces, from the palace of life on, in the same direction. */
// biome-ignore format: rows of a table
export const LIFE_PALACES = [
  '命宫', '财帛', '兄弟', '田宅', '男女', '奴仆', '夫妻', '疾厄', '迁移', '官禄', '福德', '相貌',
];
export const MANSIONS = [...'壁奎娄胃昴毕觜参井鬼柳星张翼轸角亢氐房心尾箕斗牛女虚危室'];
export const BODIES = [...'日月水金火木土计罗孛炁'];
export const TERMS_FROM_EQUINOX: readonly string[] = [
  ...SOLAR_TERMS.slice(6),
  ...SOLAR_TERMS.slice(0, 6),
];

/** Lords of the mansions, repeating every seven. */
export const MANSION_LORDS = [...'水木金土日月火'];
const BRANCH_LORDS = '土土木火金水日月水金火木';

export const branchIndex = (branch: string) => EarthlyBranch.named(branch).index;
export const branchAt = (index: number) => BRANCHES[mod(index, 12)];
/** The index in `PALACES`: 戌 is 0, 酉 1. */
export const palaceIndex = (branch: string) => PALACES.indexOf(branch);
export const mansionLord = (mansion: string) => MANSION_LORDS[MANSIONS.indexOf(mansion) % 7];
export const branchLord = (branch: string) => BRANCH_LORDS[branchIndex(branch)];
/** The branch from which a stem runs through the palaces. */
export const startBranchOfStem = (stem: number) => branchIndex('亥申寅酉子午卯巳亥申'[stem]);
/** Palace stems follow from that of the year: 甲 has 丙 on 寅. */
export const palaceStem = (yearStem: number, branch: number) =>
  ((yearStem % 5) * 2 + 2 + mod(branch - 2, 12)) % 10;

export const fixed4 = (value: number) => value.toFixed(4);
export const fixed2 = (value: number) => value.toFixed(2);
