import type { DaliurenParams } from './request';

/** A 大六壬 chart as plain data: the stored request and its results. */
export interface DaliurenChart extends DaliurenParams {
  /**
   * 月将, the branch of the sun's month, which turns the heaven plate: its name as a general, then
   * the branch.
   */
  currentYueJiang: string;
  currentYueJiangDiZhi: string;
  /** The twelve places around the board in reading order, see `EARTH_PLATE`. */
  tianDiPan: DaliurenPlateCell[];
  /** 第四课 first, as the board shows them from the left. */
  siKeData: DaliurenLesson[];
  /** 初传, 中传, 末传 */
  sanChuanData: DaliurenTransmission[];
  /**
   * 年命, the year of birth, and 行年, the person's current year: a pillar, or the reason why there
   * is none.
   */
  nianMing: string;
  xingNian: string;
}

export interface DaliurenPlateCell {
  /** The hidden stem of the heaven branch; "〇" if the branch is void. */
  tiangan: string;
  /** The heaven branch over the place. */
  dizhi: string;
  guishen: string;
  /** Whether the place's branch is void. */
  iskongwang: boolean;
}

export interface DaliurenLesson {
  /** The general of the upper branch. */
  guishen: string;
  tianpan: string;
  /** The day's stem in 第一课, a branch in the others. */
  dipan: string;
}

export interface DaliurenTransmission {
  /** 兄, 父, 子, 官 or 财 */
  liuqin: string;
  /** Empty if the branch is void. */
  tiangan: string;
  dizhi: string;
  guishen: string;
  /** Whether the place under the branch is void; both flags are equal. */
  istakong: boolean;
  iskongwang: boolean;
}
