import type { QimenOptions } from './options';

/** A 奇门遁甲 chart as it is shown, stored and handed on; plain data under the names of stored charts. */
export interface QimenChart extends QimenOptions {
  /** ISO 8601 without a zone. */
  divineTime: string;
  guestInfo: string | null;
  questionData: string | null;
  /** The 局, by which the plates are laid: its direction and its number, 1 to 9. */
  yinYangDun: '阳遁' | '阴遁';
  juShu: number;
  /** The solar term whose row gave the 局. This and the next two are null where the method doesn't ask for them. */
  currentJieQi: string | null;
  dangRiGanZhi: string | null;
  suoShuYuan: '上元' | '中元' | '下元' | null;
  /** The star and the door on duty, 值符 and 值使, which lead all others of their kind to their palaces. */
  zhiFu: string;
  zhiShi: string;
  /** The nine palaces row by row, south at the top. */
  gridData: QimenPalace[];
  extraInfo: QimenExtraInfo;
}

/** Texts are empty and lists have no entries where the palace has none of it. */
export interface QimenPalace {
  visualIndex: number;
  /** The palace's number in the 洛书. */
  gong: number;
  /** Spirit, star and door. */
  baShen: string;
  jiuXing: string;
  baMen: string;
  /** Stems of the heaven plate, and below of the earth plate; a lodged stem stands first. */
  tianGan1: string[];
  tianGan2: string[];
  /** Life stages of these stems. */
  zhangsheng1: string;
  zhangsheng2: string;
  /** The spirit of the earth plate in one character. */
  diPanBaShen: string;
  /** 暗干, the hidden stem. */
  anTianGan: string;
  /** Stems that are punished (击刑), and stems that lie in their tomb (入墓). */
  tianGanXing1: string;
  tianGanXing2: string;
  tianGanMu1: string;
  tianGanMu2: string;
  /** The palace is void, or holds the horse star. */
  kongWang: boolean;
  maStar: boolean;
  isZhiFu: boolean;
  isZhiShi: boolean;
  /** The door overcomes the palace (门迫). */
  isMenPo: boolean;
}

/** What stands beside the board; "无" where there is none. */
export interface QimenExtraInfo {
  zhiFu: string;
  zhiShi: string;
  /** The branch of the horse star. */
  maStar: string;
  xing: string;
  mu: string;
  menPo: string;
}
