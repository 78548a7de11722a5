import { BRANCHES, Ganzhi } from '../../../calendar_core/core/cycle';
import { mod } from '../../../calendar_core/core/numbers';
import { SolarTerm } from '../../../calendar_core/core/solar_term';
import { juByChaiBu, juByZhiRun, type QimenJu } from '../../rules/qimen_ju';
import type { MomentSky } from './sky';

/** Lists of twelve go by the branch, 子 to 亥. */
export interface QimenPanel {
  /** 1 阳遁, 0 阴遁 */
  readonly dun: number;
  /** 局 */
  readonly kook: number;
  /** 甲子(戊) */
  readonly xunShou: string;
  readonly fuStar: string;
  readonly shiMen: string;
  readonly luoFu: number;
  /** The day stem and the stem of the earth plate under 巳. */
  readonly zhong: string;
  readonly di: readonly string[];
  readonly tian: readonly string[];
  readonly xing: readonly string[];
  readonly men: readonly string[];
  readonly shen: readonly string[];
}

const PLATE_STEMS = '戊己庚辛壬癸丁丙乙';
/** By home palace, 1 to 9. */
const STARS = ' 蓬芮冲辅禽心柱任英';
const DOORS = ' 休死伤杜死开惊生景';
/** The eight outer palaces clockwise. */
const RING = [1, 8, 3, 4, 9, 2, 7, 6];
const DEITIES_YANG = ['值符', '螣蛇', '太阴', '六合', '白虎', '朱雀', '九地', '九天'];
const DEITIES_YIN = ['值符', '九天', '九地', '玄武', '白虎', '六合', '太阴', '螣蛇'];
const PALACE_OF_BRANCH = [1, 8, 8, 3, 4, 4, 9, 2, 2, 7, 6, 6];
const SI = 5;
const CHAI_BU = 1;

/** 1 to 9 */
const palace = (number: number) => mod(number - 1, 9) + 1;
/** The middle palace goes with the second. */
const ringIndex = (number: number) => RING.indexOf(number === 5 ? 2 : number);

/** `leapMethod` 0 is 置闰法, 1 拆补法. */
export function computeQimenPanel(
  { standardTime, pillarTime, pillars, terms }: MomentSky,
  leapMethod: number,
): QimenPanel {
  const ju =
    leapMethod === CHAI_BU
      ? juByChaiBu(SolarTerm.named(standardTime.year, terms.previous.name), Ganzhi.named(pillars[4] + pillars[5]))
      : juByZhiRun(pillarTime);
  return buildQimenPanel(ju, Ganzhi.named(pillars[6] + pillars[7]), pillars[4]);
}

export function buildQimenPanel({ isYang, number }: QimenJu, hour: Ganzhi, dayStem: string): QimenPanel {
  const direction = isYang ? 1 : -1;
  const firstOfTen = hour.xunShou;
  const hiddenStem = PLATE_STEMS[firstOfTen.index / 10];
  const palaceOfStem = (stem: string) => palace(number + direction * PLATE_STEMS.indexOf(stem));
  const stemOfPalace = (at: number) => PLATE_STEMS[mod(direction * (at - number), 9)];

  const home = palaceOfStem(hiddenStem);
  const target = hour.stem.index === 0 ? home : palaceOfStem(hour.stem.name);
  const doorTarget = palace(home + direction * hour.stem.index);
  const turned = (at: number, to: number) => RING[mod(ringIndex(at) + ringIndex(home) - ringIndex(to), 8)];
  const deities = isYang ? DEITIES_YANG : DEITIES_YIN;

  const byBranch = (of: (at: number) => string) => BRANCHES.map((_, index) => of(PALACE_OF_BRANCH[index]));
  const di = byBranch(stemOfPalace);
  return {
    dun: isYang ? 1 : 0,
    kook: number,
    xunShou: `${firstOfTen.name}(${hiddenStem})`,
    fuStar: STARS[home],
    shiMen: DOORS[home],
    luoFu: target,
    zhong: dayStem + di[SI],
    di,
    tian: byBranch((at) => stemOfPalace(turned(at, target))),
    xing: byBranch((at) => STARS[turned(at, target)]),
    men: byBranch((at) => DOORS[turned(at, doorTarget)]),
    shen: byBranch((at) => deities[mod(ringIndex(at) - ringIndex(target), 8)]),
  };
}
