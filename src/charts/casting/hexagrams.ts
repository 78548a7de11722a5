import type { FiveElement } from '../../calendar_core/core/cycle';

/** Lines from the bottom up, 1 for a yang line and 0 for a yin one. */
export type Lines = readonly number[];

export interface Trigram {
  name: string;
  /** What it represents in nature. The names of the hexagrams consist of these. */
  image: string;
  lines: Lines;
  element: FiveElement;
  /** 先天 number from 1 to 8, used for casting. */
  number: number;
  /** 后天 number, its position in the Luo Shu square. */
  laterNumber: number;
}

export interface Hexagram {
  /** Number in the 周易, 1 to 64. */
  number: number;
  name: string;
  shortName: string;
  id: string;
  upper: Trigram;
  lower: Trigram;
  lines: Lines;
}

export const trigrams: readonly Trigram[] = [
  trigram('乾', '天', '111', '金', 1, 6),
  trigram('兑', '泽', '110', '金', 2, 7),
  trigram('离', '火', '101', '火', 3, 9),
  trigram('震', '雷', '100', '木', 4, 3),
  trigram('巽', '风', '011', '木', 5, 4),
  trigram('坎', '水', '010', '水', 6, 1),
  trigram('艮', '山', '001', '土', 7, 8),
  trigram('坤', '地', '000', '土', 8, 2),
];

const NAMES_AND_IDS = `
  乾为天 QianWeiTian, 坤为地 KunWeiDi, 水雷屯 ShuiLeiTun, 山水蒙 ShanShuiMeng,
  水天需 ShuiTianXu, 天水讼 TianShuiSong, 地水师 DiShuiShi, 水地比 ShuiDiBi,
  风天小畜 FengTianXiaoXu, 天泽履 TianZeLv, 地天泰 DiTianTai, 天地否 TianDiPi,
  天火同人 TianHuoTongRen, 火天大有 HuoTianDaYou, 地山谦 DiShanQian, 雷地豫 LeiDiYu,
  泽雷随 ZeLeiSui, 山风蛊 ShanFengGu, 地泽临 DiZeLin, 风地观 FengDiGuan,
  火雷噬嗑 HuoLeiShiKe, 山火贲 ShanHuoBi, 山地剥 ShanDiBo, 地雷复 DiLeiFu,
  天雷无妄 TianLeiWuWang, 山天大畜 ShanTianDaXu, 山雷颐 ShanLeiYi, 泽风大过 ZeFengDaGuo,
  坎为水 KanWeiShui, 离为火 LiWeiHuo, 泽山咸 ZeShanXian, 雷风恒 LeiFengHeng,
  天山遁 TianShanDun, 雷天大壮 LeiTianDaZhuang, 火地晋 HuoDiJin, 地火明夷 DiHuoMingYi,
  风火家人 FengHuoJiaRen, 火泽睽 HuoZeKui, 水山蹇 ShuiShanJian, 雷水解 LeiShuiJie,
  山泽损 ShanZeSun, 风雷益 FengLeiYi, 泽天夬 ZeTianGuai, 天风姤 TianFengGou,
  泽地萃 ZeDiCui, 地风升 DiFengSheng, 泽水困 ZeShuiKun, 水风井 ShuiFengJing,
  泽火革 ZeHuoGe, 火风鼎 HuoFengDing, 震为雷 ZhenWeiLei, 艮为山 GenWeiShan,
  风山渐 FengShanJian, 雷泽归妹 LeiZeGuiMei, 雷火丰 LeiHuoFeng, 火山旅 HuoShanLv,
  巽为风 XunWeiFeng, 兑为泽 DuiWeiZe, 风水涣 FengShuiHuan, 水泽节 ShuiZeJie,
  风泽中孚 FengZeZhongFu, 雷山小过 LeiShanXiaoGuo, 水火既济 ShuiHuoJiJi, 火水未济 HuoShuiWeiJi
`;

export const hexagrams: readonly Hexagram[] = NAMES_AND_IDS.trim()
  .split(/,\s+/)
  .map(hexagramOfEntry);

const byName = new Map(hexagrams.map((hexagram) => [hexagram.name, hexagram]));
const byLines = new Map(hexagrams.map((hexagram) => [hexagram.lines.join(''), hexagram]));

export function hexagramNamed(name: string) {
  const hexagram = byName.get(name);
  if (!hexagram) throw new RangeError(`unknown hexagram: ${name}`);
  return hexagram;
}

export function hexagramOfLines(lines: Lines) {
  const hexagram = lines?.length === 6 && byLines.get(lines.join(''));
  if (!hexagram) throw new RangeError(`not six lines of 0 and 1: ${lines}`);
  return hexagram;
}

/** Parses stored lines. Everything but 1 is a yin line, and all six are required. */
export function parseLines(value: unknown): Lines | undefined {
  if (!Array.isArray(value) || value.length !== 6) return undefined;
  return value.map((line) => (line === 1 ? 1 : 0));
}

export const hexagramNameOfLines = (lines: Lines) => hexagramOfLines(lines).name;

export const trigramNamed = (name: string) => trigrams.find((trigram) => trigram.name === name);

/** Returns the trigram for a remainder. 0 gives the eighth. */
export const trigramOfNumber = (number: number) => trigrams[(number + 7) % 8];

/** Toggles the lines at these positions, 1 for the bottom line. */
export const toggleLines = (lines: Lines, positions: readonly number[]) =>
  lines.map((line, index) => (positions.includes(index + 1) ? 1 - line : line));

function trigram(
  name: string,
  image: string,
  lines: string,
  element: FiveElement,
  number: number,
  laterNumber: number,
): Trigram {
  return { name, image, lines: [...lines].map(Number), element, number, laterNumber };
}

/** "山火贲" is mountain over fire; "乾为天" doubles one trigram. */
function hexagramOfEntry(entry: string, index: number): Hexagram {
  const [name, id] = entry.split(' ');
  const doubled = name[1] === '为';
  const upper = trigramWith(doubled ? name[2] : name[0]);
  const lower = trigramWith(doubled ? name[2] : name[1]);
  const shortName = doubled ? name[0] : name.slice(2);
  return {
    number: index + 1,
    name,
    shortName,
    id,
    upper,
    lower,
    lines: [...lower.lines, ...upper.lines],
  };
}

function trigramWith(image: string) {
  return trigrams.find((trigram) => trigram.image === image)!;
}
