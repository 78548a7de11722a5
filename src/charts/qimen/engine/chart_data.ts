import type { QimenOptions } from './options';

/**
 * A 奇门遁甲 chart as it is shown, stored and passed on: plain data with the keys of stored charts.
 */
export interface QimenChart extends QimenOptions {
  /** ISO 8601 without a time zone. */
  divineTime: string;
  guestInfo: string | null;
  questionData: string | null;
  /** The 局, which determines the plates: its direction and its number, 1 to 9. */
  yinYangDun: '阳遁' | '阴遁';
  juShu: number;
  /**
   * The solar term that determined the 局. This and the next two are null if the method doesn't use
   * them.
   */
  currentJieQi: string | null;
  dangRiGanZhi: string | null;
  suoShuYuan: '上元' | '中元' | '下元' | null;
  /** The star and the door on duty, 值符 and 值使. All others of their kind follow them. */
  zhiFu: string;
  zhiShi: string;
  /** The nine palaces row by row, south at the top. */
  gridData: QimenPalace[];
  extraInfo: QimenExtraInfo;
}

/** Strings and lists are empty if the palace has no such value. */
export interface QimenPalace {
  visualIndex: number;
  /** The palace's number in the 洛书. */
  gong: number;
  /** Spirit, star and door. */
  baShen: string;
  jiuXing: string;
  baMen: string;
  /** Stems of the heaven plate, then of the earth plate. A lodged stem comes first. */
  tianGan1: string[];
  tianGan2: string[];
  /** Life stages of these stems. */
  zhangsheng1: string;
  zhangsheng2: string;
  /** The spirit of the earth plate as one character. */
  diPanBaShen: string;
  /** 暗干, the hidden stem. */
  anTianGan: string;
  /** Stems that are punished (击刑), and stems that are in their tomb (入墓). */
  tianGanXing1: string;
  tianGanXing2: string;
  tianGanMu1: string;
  tianGanMu2: string;
  /** Whether the palace is void; whether it holds the horse star. */
  kongWang: boolean;
  maStar: boolean;
  isZhiFu: boolean;
  isZhiShi: boolean;
  /** Whether the door overcomes the palace (门迫). */
  isMenPo: boolean;
}

/** Facts shown beside the board; "无" if there are none. */
export interface QimenExtraInfo {
  zhiFu: string;
  zhiShi: string;
  /** The branch of the horse star. */
  maStar: string;
  xing: string;
  mu: string;
  menPo: string;
}
