import {
  EarthlyBranch,
  type FiveElement,
  Ganzhi,
  HeavenlyStem,
} from '../../../src/calendar_core/core/cycle';
import type {
  LiuyaoFuShen,
  LiuyaoHexagram,
  LiuyaoLine,
} from '../../../src/charts/casting/hexagram_rows';
import {
  type Hexagram,
  hexagramOfLines,
  type Lines,
  toggleLines,
  trigrams,
} from '../../../src/charts/casting/hexagrams';
import { sixRelativeOf } from '../../../src/charts/casting/six_relatives';
import type { HexagramText } from './zhouyi';

/**
 * For the trigram of each palace: its stems as the lower and as the upper one, and the branch of
 * its lowest line.
 */
const PALACES = {
  乾: '甲壬子',
  震: '庚庚子',
  坎: '戊戊寅',
  艮: '丙丙辰',
  坤: '乙癸未',
  巽: '辛辛丑',
  离: '己己卯',
  兑: '丁丁巳',
};
type PalaceName = keyof typeof PALACES;
const PALACE_NAMES = Object.keys(PALACES) as PalaceName[];

/**
 * The eight hexagrams of a palace: their kind, the lines that differ from the palace's own
 * hexagram, and the 世 line.
 */
const KINDS = [
  { name: '本宫', turned: [], self: 6 },
  { name: '一世', turned: [1], self: 1 },
  { name: '二世', turned: [1, 2], self: 2 },
  { name: '三世', turned: [1, 2, 3], self: 3 },
  { name: '四世', turned: [1, 2, 3, 4], self: 4 },
  { name: '五世', turned: [1, 2, 3, 4, 5], self: 5 },
  { name: '游魂', turned: [1, 2, 3, 5], self: 4 },
  { name: '归魂', turned: [5], self: 3 },
];

/** The lunar mansions from 参 on, each with the habitat of its animal. */
const MANSIONS =
  '参山 井草 鬼草 柳草 星草 张山 翼草 轸田 角水 亢水 氐山 房园 心园 尾月 箕山 斗山 牛水 女月 虚田 危园 室田 壁山 奎山 娄田 胃刀 昴月 毕田 觜草'.split(
    ' ',
  );

const LINE_PLACES = ['初爻', '二爻', '三爻', '四爻', '五爻', '上爻'];

interface Seat {
  palace: PalaceName;
  kind: (typeof KINDS)[number];
  /** Index among all 64 hexagrams, counted palace by palace. */
  index: number;
}

export function hexagramRow(hexagram: Hexagram, text: HexagramText): LiuyaoHexagram {
  const { palace, kind, index } = seatOf(hexagram);
  const element = trigramNamed(palace).element;
  const other = ((kind.self + 2) % 6) + 1;
  const pairs = linePairs(hexagram.lines);
  const head = doubled(trigramNamed(palace).lines);
  const hidden = [head, toggleLines(head, [1, 2, 3, 4, 5, 6])].map((lines) =>
    linePairs(lines).map((pair) => signsOfLine(pair, element)),
  );
  const mansions = mansionsOf(index, kind.self, other);
  const selfIsYang = hexagram.lines[kind.self - 1] === 1;
  return {
    Name: hexagram.name,
    WuXing: element,
    Houses: `${palace}宫`,
    Order: hexagram.number,
    Upper: hexagram.upper.name,
    Lower: hexagram.lower.name,
    Type: kind.name + harmonyOf(pairs),
    GuaShen: EarthlyBranch.named(selfIsYang ? '子' : '午').step(kind.self - 1).name,
    ShiShen: LINE_PLACES[pairs[kind.self - 1].branch.index % 6],
    YaoCi: [text.judgement, ...text.lines].join('\n'),
    Yao: pairs.map((pair, i): LiuyaoLine => {
      const { LiuQin, TianGan, DiZhi, NaYin } = signsOfLine(pair, element);
      return {
        Order: i + 1,
        Symbol: hexagram.lines[i] ? '阳爻' : '阴爻',
        IsShiYao: i + 1 === kind.self,
        IsYingYao: i + 1 === other,
        LiuQin,
        TianGan,
        DiZhi,
        XingXiu: mansions[i][0],
        XingGong: mansions[i][1],
        NaYin,
        FuShen1: [hidden[0][i]],
        FuShen2: [hidden[1][i]],
      };
    }),
  };
}

function seatOf(hexagram: Hexagram): Seat {
  for (const [palaceIndex, palace] of PALACE_NAMES.entries()) {
    for (const [kindIndex, kind] of KINDS.entries()) {
      const lines = toggleLines(doubled(trigramNamed(palace).lines), kind.turned);
      if (hexagramOfLines(lines) === hexagram) {
        return { palace, kind, index: palaceIndex * 8 + kindIndex };
      }
    }
  }
  throw new Error(`${hexagram.name} belongs to no palace`);
}

/**
 * Returns the stem and branch of each line, which depend on its trigram and whether that is the
 * lower or the upper one.
 */
function linePairs(lines: Lines) {
  const { lower, upper } = hexagramOfLines(lines);
  return lines.map((_, i) => {
    const trigram = i < 3 ? lower : upper;
    const [lowerStem, upperStem, firstBranch] = PALACES[trigram.name as PalaceName];
    const forward = '乾震坎艮'.includes(trigram.name);
    const stem = HeavenlyStem.named(i < 3 ? lowerStem : upperStem);
    return Ganzhi.ofParts(stem, EarthlyBranch.named(firstBranch).step(forward ? 2 * i : -2 * i));
  });
}

function signsOfLine(pair: Ganzhi, element: FiveElement): LiuyaoFuShen {
  return {
    LiuQin: sixRelativeOf(element, pair.branch.element),
    TianGan: pair.stem.name,
    DiZhi: pair.branch.name,
    NaYin: pair.nayin,
  };
}

/**
 * Returns 六冲 or 六合 if each lower line clashes or combines with the one three places above it.
 */
function harmonyOf(pairs: Ganzhi[]) {
  const meets = (test: (a: number, b: number) => boolean) =>
    [0, 1, 2].every((i) => test(pairs[i].branch.index, pairs[i + 3].branch.index));
  if (meets((a, b) => Math.abs(a - b) === 6)) return ' 六冲';
  return meets((a, b) => (a + b) % 12 === 1) ? ' 六合' : '';
}

/**
 * Assigns successive mansions to the 世 line, the 应 line, and the lowest, highest, second and
 * third of the others.
 */
function mansionsOf(index: number, self: number, other: number) {
  const rest = [1, 2, 3, 4, 5, 6].filter((place) => place !== self && place !== other);
  const order = [self, other, rest[0], rest[3], rest[1], rest[2]];
  return [1, 2, 3, 4, 5, 6].map(
    (place) => MANSIONS[(index + order.indexOf(place)) % MANSIONS.length],
  );
}

const doubled = (lines: Lines) => [...lines, ...lines];

const trigramNamed = (name: string) => trigrams.find((trigram) => trigram.name === name)!;
