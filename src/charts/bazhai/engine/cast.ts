import type { Luck } from '../../../calendar_core/almanac/day_attributes';

export const PALACE_DIRECTIONS = [
  '东南',
  '南',
  '西南',
  '东',
  '中宫',
  '西',
  '东北',
  '北',
  '西北',
] as const;
/** The trigram and Luo Shu number of each palace, row by row with south at the top. */
export const PALACE_TRIGRAMS = [
  '巽四',
  '离九',
  '坤二',
  '震三',
  '中宫',
  '兑七',
  '艮八',
  '坎一',
  '乾六',
] as const;
export const CENTER = 4;

/** The back and the front of a house, in display order. */
// biome-ignore format: rows of a table
export const ORIENTATIONS: readonly string[] = [
  '坐北朝南', '坐东北朝西南', '坐东朝西', '坐东南朝西北',
  '坐南朝北', '坐西南朝东北', '坐西朝东', '坐西北朝东南',
];

export type StarName = (typeof STARS_BY_CHANGE)[number];

/** Indexed by the lines in which house and palace trigrams differ: bottom 1, middle 2, top 4. */
const STARS_BY_CHANGE = ['伏位', '祸害', '绝命', '天医', '生气', '六煞', '五鬼', '延年'] as const;
const GOOD_STARS: readonly StarName[] = ['伏位', '生气', '延年', '天医'];

/** The whole lines of each trigram as bits, from the bottom (1) to the top (4). */
const TRIGRAMS = { 坤: 0, 震: 1, 坎: 2, 兑: 3, 艮: 4, 离: 5, 巽: 6, 乾: 7 } as const;
const EAST_GROUP = '坎离震巽';
/** The trigrams by their number in the Luo Shu; 5 has none. */
const TRIGRAMS_BY_NUMBER = ' 坎坤震巽 乾兑艮离';

interface BazhaiStar {
  name: StarName;
  luck: Luck;
}

export interface BazhaiHouseGua {
  /** 坎宅 */
  name: string;
  /** 东四宅 */
  group: string;
  /** By palace, row by row with south at the top; undefined in the center. */
  stars: readonly (BazhaiStar | undefined)[];
}

export interface BazhaiLifeGua {
  name: string;
  group: string;
}

export interface BazhaiRequest {
  orientation?: string;
  gender?: string;
  year?: number;
}

export interface BazhaiChart {
  house?: BazhaiHouseGua;
  life?: BazhaiLifeGua;
}

export const castBazhai = ({ orientation, gender, year }: BazhaiRequest): BazhaiChart => ({
  house: houseGuaOf(orientation),
  life: lifeGuaOf(gender, year),
});

/**
 * Returns the trigram of a house, that of the direction at its back, and the star that it gives to
 * each direction.
 */
export function houseGuaOf(orientation?: string): BazhaiHouseGua | undefined {
  if (!orientation || !ORIENTATIONS.includes(orientation)) return undefined;
  const back = orientation.slice(1, orientation.indexOf('朝'));
  const house = PALACE_TRIGRAMS[(PALACE_DIRECTIONS as readonly string[]).indexOf(back)][0];
  return {
    name: `${house}宅`,
    group: `${groupOf(house)}宅`,
    stars: PALACE_TRIGRAMS.map((palace) => starOf(house, palace[0])),
  };
}

function starOf(house: string, palace: string): BazhaiStar | undefined {
  if (palace === '中') return undefined;
  const name = STARS_BY_CHANGE[linesOf(house) ^ linesOf(palace)];
  return { name, luck: GOOD_STARS.includes(name) ? '吉' : '凶' };
}

/** Returns the life trigram of a person by gender and year of birth. */
export function lifeGuaOf(gender?: string, year?: number): BazhaiLifeGua | undefined {
  const sex = gender?.trim();
  if (year === undefined || (sex !== '男' && sex !== '女')) return undefined;
  const root = digitRoot(year);
  const number = digitRoot(sex === '男' ? 11 - root : 4 + root);
  const trigramOfCenter = sex === '男' ? '坤' : '艮';
  const trigram = number === 5 ? trigramOfCenter : TRIGRAMS_BY_NUMBER[number];
  return { name: `${trigram}命`, group: `${groupOf(trigram)}命` };
}

const linesOf = (trigram: string) => TRIGRAMS[trigram as keyof typeof TRIGRAMS];
const groupOf = (trigram: string) => (EAST_GROUP.includes(trigram) ? '东四' : '西四');
/** The digital root: digits are summed until one is left; 9 for 0. */
const digitRoot = (value: number) => ((value + 8) % 9) + 1;
