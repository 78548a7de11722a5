import type { DaliurenParams } from './request';

/** A 大六壬 chart: the stored request and what follows from it, as plain data. */
export interface DaliurenChart extends DaliurenParams {
  /** 月将, the branch of the sun's month, which the heaven plate is turned by: its name as a general, and itself. */
  currentYueJiang: string;
  currentYueJiangDiZhi: string;
  /** The twelve places round the board in reading order, see `EARTH_PLATE`. */
  tianDiPan: DaliurenPlateCell[];
  /** 第四课 first, as the board shows them from the left. */
  siKeData: DaliurenLesson[];
  /** 初传, 中传, 末传 */
  sanChuanData: DaliurenTransmission[];
  /** 年命, the year of birth, and 行年, the year that the person has come to: a pillar, or why there is none. */
  nianMing: string;
  xingNian: string;
}

export interface DaliurenPlateCell {
  /** The hidden stem of the heaven branch; "〇" when the day's ten leaves it out. */
  tiangan: string;
  /** The heaven branch that stands over the place. */
  dizhi: string;
  guishen: string;
  /** The place's own branch is void. */
  iskongwang: boolean;
}

export interface DaliurenLesson {
  /** The general that rides the upper branch. */
  guishen: string;
  tianpan: string;
  /** The day's stem in 第一课, a branch in the others. */
  dipan: string;
}

export interface DaliurenTransmission {
  /** 兄, 父, 子, 官 or 财 */
  liuqin: string;
  /** Empty when the branch is void. */
  tiangan: string;
  dizhi: string;
  guishen: string;
  /** The place under the branch is void; both flags say so. */
  istakong: boolean;
  iskongwang: boolean;
}
