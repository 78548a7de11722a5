import type { FiveElement } from '../../calendar_core/core/cycle';
import rows from './data/liuyao.json';
import { hexagramNamed } from './hexagrams';
import type { SixRelative } from './six_relatives';

/** Fixed data of a hexagram. The field names are those of saved charts. */
export interface LiuyaoHexagram {
  Name: string;
  /** The element of its palace. */
  WuXing: FiveElement;
  /** The palace, a family of eight hexagrams, such as 乾宫. */
  Houses: string;
  /** Its number in the 周易. */
  Order: number;
  Upper: string;
  Lower: string;
  /** Its position in the palace: 本宫, 一世 to 五世, 游魂 or 归魂. */
  Type: string;
  /**
   * 卦身, the branch reached by counting from the bottom line up to 世: from 子 if that is yang,
   * from 午 if it is yin.
   */
  GuaShen: string;
  /** 世身, the line that represents the branch of 世: 初爻 for 子 and 午, 二爻 for 丑 and 未. */
  ShiShen: string;
  /** The classical text: a judgment, then a sentence for each line. */
  YaoCi: string;
  /** From the bottom line up. */
  Yao: readonly LiuyaoLine[];
}

export interface LiuyaoLine {
  /** 1 is the bottom line. */
  Order: number;
  /** 阳爻 or 阴爻 */
  Symbol: string;
  /** 世 represents the person who asks, 应 the other side. */
  IsShiYao: boolean;
  IsYingYao: boolean;
  /** Relation of the line's branch to the palace. */
  LiuQin: SixRelative;
  TianGan: string;
  DiZhi: string;
  /** A lunar mansion, and the home of its animal, such as 山. */
  XingXiu: string;
  XingGong: string;
  NaYin: string;
  /** 伏神, hidden under the line: that of the palace's own hexagram, and that of its opposite. */
  FuShen1: LiuyaoFuShen[];
  FuShen2: LiuyaoFuShen[];
}

export interface LiuyaoFuShen {
  LiuQin: SixRelative;
  TianGan: string;
  DiZhi: string;
  NaYin: string;
}

/** Returns the row of a hexagram, which all charts share. */
export const findLiuyaoHexagramRow = (name: string) =>
  (rows as unknown as Record<string, LiuyaoHexagram>)[hexagramNamed(name).id];
