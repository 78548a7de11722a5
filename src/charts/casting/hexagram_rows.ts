import type { FiveElement } from '../../calendar_core/core/cycle';
import rows from './data/liuyao.json';
import { hexagramNamed } from './hexagrams';
import type { SixRelative } from './six_relatives';

/** What stands fixed about a hexagram. The names are those of saved charts. */
export interface LiuyaoHexagram {
  Name: string;
  WuXing: FiveElement;
  Houses: string;
  Order: number;
  Upper: string;
  Lower: string;
  Type: string;
  GuaShen: string;
  ShiShen: string;
  YaoCi: string;
  /** From the bottom line up. */
  Yao: LiuyaoLine[];
}

export interface LiuyaoLine {
  Order: number;
  Symbol: string;
  IsShiYao: boolean;
  IsYingYao: boolean;
  LiuQin: SixRelative;
  TianGan: string;
  DiZhi: string;
  XingXiu: string;
  XingGong: string;
  NaYin: string;
  FuShen1: LiuyaoFuShen[];
  FuShen2: LiuyaoFuShen[];
}

export interface LiuyaoFuShen {
  LiuQin: SixRelative;
  TianGan: string;
  DiZhi: string;
  NaYin: string;
}

/** A copy of the row, so that a chart owns its lines. */
export function findLiuyaoHexagramRow(name: string): LiuyaoHexagram {
  return structuredClone((rows as unknown as Record<string, LiuyaoHexagram>)[hexagramNamed(name).id]);
}
