import {
  type BirthFacts,
  branchKeyOf,
  fiveElementsClassOf,
  fiveElementsNumberOf,
  palacePillar,
  stemKeyOf,
} from './birth_facts';
import type { Decadal } from './model';
import type { FiveElementsFormat, StarName } from './names';
import { layAround } from './palaces';
import { palaceIndexAt, pick } from './place_stars';

// biome-ignore format: rows of a table
const LIFE_STAGES: readonly StarName[] = [
  'changSheng', 'muYu', 'guanDai', 'linGuan', 'diWang', 'shuai',
  'bing', 'si', 'mu', 'jue', 'tai', 'yang',
];
const LIFE_STAGE_STARTS: Readonly<Record<FiveElementsFormat, string>> = {
  water2nd: '申',
  wood3rd: '亥',
  metal4th: '巳',
  earth5th: '申',
  fire6th: '寅',
};
// biome-ignore format: rows of a table
const BOSHI_SPIRITS: readonly StarName[] = [
  'boShi', 'liShi', 'qingLong', 'xiaoHao', 'jiangJun', 'zouShu',
  'flyLian', 'xiShen', 'bingFu', 'daHao', 'fuBing', 'guanFu',
];
// biome-ignore format: rows of a table
const SUIQIAN_SPIRITS: readonly StarName[] = [
  'suiJian', 'huiQi', 'sangMen', 'guanSuo', 'gwanFu', 'xiaoHao',
  'daHao', 'longDe', 'baiHu', 'tianDe', 'diaoKe', 'bingFu',
];
// biome-ignore format: rows of a table
const JIANGQIAN_SPIRITS: readonly StarName[] = [
  'jiangXin', 'panAn', 'suiYi', 'xiiShen', 'huaGai', 'jieSha',
  'zhaiSha', 'tianSha', 'zhiBei', 'xianChi', 'yueSha', 'wangShen',
];

/** The ages 1 to 120 in twelve lists: 1, 13, 25, … then 2, 14, 26, … */
const AGES = Array.from({ length: 12 }, (_, first) =>
  Array.from({ length: 10 }, (_, round) => first + 1 + 12 * round),
);

/**
 * Men born in yang years and women born in yin years go forward around the palaces, the others
 * backward.
 */
const goesForward = ({ gender, year }: BirthFacts) =>
  (gender === 'male') === (year.branch.yinYang === '阳');

/** 大限: ten years per palace, starting at 命宫. */
export function decadalsOf(facts: BirthFacts) {
  const first = fiveElementsNumberOf(facts);
  const ranges = Array.from(
    { length: 12 },
    (_, decade) => [first + 10 * decade, first + 10 * decade + 9] as const,
  );
  return layAround(ranges, facts.soul, goesForward(facts)).map((range, index): Decadal => {
    const pillar = palacePillar(facts.year, index);
    return { range, heavenlyStem: stemKeyOf(pillar), earthlyBranch: branchKeyOf(pillar) };
  });
}

/** 小限: the ages of each palace. */
export const agesOf = ({ year, gender }: BirthFacts) =>
  layAround(AGES, pick('戌未辰丑', year.branch.index % 4), gender === 'male');

/** The ages in whose years the branch of each palace rules. */
export const yearliesOf = ({ year }: BirthFacts) => layAround(AGES, year.branch.index - 2);

export const changsheng12Of = (facts: BirthFacts) =>
  layAround(
    LIFE_STAGES,
    palaceIndexAt(LIFE_STAGE_STARTS[fiveElementsClassOf(facts)]),
    goesForward(facts),
  );

export const boshi12Of = (facts: BirthFacts) =>
  layAround(
    BOSHI_SPIRITS,
    palaceIndexAt(facts.year.stem.prosperityBranch.name),
    goesForward(facts),
  );

export function suiqian12Of({ starYear, config }: BirthFacts) {
  const spirits =
    config.algorithm === 'zhongZhou' ? SUIQIAN_SPIRITS.with(6, 'suiPo') : SUIQIAN_SPIRITS;
  return layAround(spirits, starYear.branch.index - 2);
}

export const jiangqian12Of = ({ starYear }: BirthFacts) =>
  layAround(JIANGQIAN_SPIRITS, pick('子酉午卯', starYear.branch.index % 4));
