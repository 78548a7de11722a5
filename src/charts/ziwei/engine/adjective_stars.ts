import type { BirthFacts } from './birth_facts';
import { fixIndex } from './palaces';
import { type Placement, palaceIndexAt, pick, placeNatalStars } from './place_stars';
import { monthAndHourStars } from './stars';

/**
 * Places 杂曜, the stars of the third rank. Tables of four are indexed by the triad of the year's
 * branch, as in `stars.ts`.
 */
export function adjectiveStarsOf(facts: BirthFacts) {
  const { starYear, year, soul, body, month, hour, config } = facts;
  const stem = starYear.stem.index;
  const branch = starYear.branch.index;
  const triad = branch % 4;
  const season = Math.floor(fixIndex(branch - 2) / 3); // spring begins with 寅
  const days = facts.day - 1;
  const { zuoFuMin, youBiMin, wenChangMin, wenQuMin } = monthAndHourStars(facts);
  const hongLuan = hongLuanOf(year.branch.index);
  const isZhongZhou = config.algorithm === 'zhongZhou';
  const areShangAndShiSwapped = isZhongZhou && branch % 2 !== (facts.gender === 'male' ? 0 : 1);

  return placeNatalStars(facts, [
    [
      'flower',
      {
        hongLuan,
        tianXi: hongLuan + 6,
        tianYao: palaceIndexAt('丑') + month,
        xianChi: pick('酉午卯子', triad),
      },
    ],
    ['helper', { jieShen: pick('申戌子寅辰午', Math.floor(month / 2)) }],
    [
      'adjective',
      {
        sanTai: zuoFuMin + days,
        baZuo: youBiMin - days,
        engGuang: wenChangMin + days - 1,
        tianGui: wenQuMin + days - 1,
        longChi: palaceIndexAt('辰') + branch,
        fengGe: palaceIndexAt('戌') - branch,
        tianCai: soul + branch,
        tianShou: body + branch,
        taiFu: palaceIndexAt('午') + hour,
        fengGao: palaceIndexAt('寅') + hour,
        tianWu: pick('巳申寅亥', month % 4),
        huaGai: pick('辰丑戌未', triad),
        tianGuan: pick('未辰巳寅卯酉亥酉戌午', stem),
        tianFu: pick('酉申子亥卯寅午巳午巳', stem),
        tianChu: pick('巳午子巳午申寅午酉亥', stem),
        tianYue: pick('戌巳辰寅未卯亥未寅午戌寅', month),
        tianDe: palaceIndexAt('酉') + branch,
        yueDe: palaceIndexAt('巳') + branch,
        tianKong: palaceIndexAt('丑') + branch,
        xunKong: palaceIndexAt(starYear.xunKong[branch % 2].name),
      },
    ],
    isZhongZhou ? zhongZhouStars(stem, branch) : voidStars(stem),
    [
      'adjective',
      {
        guChen: pick('巳申亥寅', season),
        guaSu: pick('丑辰未戌', season),
        feiLian: pick('申酉戌巳午未寅卯辰亥子丑', branch),
        poSui: pick('巳丑酉', branch % 3),
        tianXing: palaceIndexAt('酉') + month,
        yinSha: pick('寅子戌申午辰', month % 6),
        tianKu: palaceIndexAt('午') - branch,
        tianXu: palaceIndexAt('午') + branch,
        tianShi: soul + (areShangAndShiSwapped ? 5 : 7),
        tianShang: soul + (areShangAndShiSwapped ? 7 : 5),
      },
    ],
    ['helper', { nianJie: nianJieOf(branch) }],
  ]);
}

export const hongLuanOf = (branch: number) => palaceIndexAt('卯') - branch;
export const nianJieOf = (branch: number) => palaceIndexAt('戌') - branch;

const JIE_LU = '申午辰寅子申午辰寅子';
const KONG_WANG = '酉未巳卯丑酉未巳卯丑';

const voidStars = (stem: number): Placement => [
  'adjective',
  { jieLu: pick(JIE_LU, stem), kongWang: pick(KONG_WANG, stem) },
];

const zhongZhouStars = (stem: number, branch: number): Placement => [
  'adjective',
  {
    longDe: palaceIndexAt('未') + branch,
    jieKong: pick(branch % 2 ? KONG_WANG : JIE_LU, stem),
    jieSha: pick('巳寅亥申', branch % 4),
    daHao: pick('未午酉申亥戌丑子卯寅巳辰', branch),
  },
];
