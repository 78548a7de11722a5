import { EarthlyBranch, type FiveElement } from '../../calendar_core/core/cycle';
import { trigramNamed } from '../casting/hexagrams';
import { smallElementColor } from '../components/element_color';
import type { PalaceName } from './engine/palaces';

/** Colors of the palaces by their element. 留连 is earth like 空亡, but has its own color. */
export const daojiaPalaceColors: Record<PalaceName, string> = {
  大安: smallElementColor('木'),
  留连: 'var(--orange)',
  速喜: smallElementColor('火'),
  赤口: smallElementColor('金'),
  小吉: smallElementColor('水'),
  空亡: smallElementColor('土'),
};

export const jiangshiPalaceColors: Record<PalaceName, string> = {
  大安: smallElementColor('木'),
  留连: smallElementColor('水'),
  速喜: smallElementColor('火'),
  赤口: smallElementColor('金'),
  小吉: smallElementColor('木'),
  空亡: smallElementColor('土'),
};

const SPIRIT_ELEMENTS: Record<string, FiveElement> = {
  青龙: '木',
  朱雀: '火',
  勾陈: '土',
  白虎: '金',
  玄武: '水',
};

/** 腾蛇 has no element of its own. */
export const spiritColor = (spirit: string) =>
  spirit in SPIRIT_ELEMENTS ? smallElementColor(SPIRIT_ELEMENTS[spirit]) : 'var(--orange)';

export const branchColor = (branch: string) =>
  smallElementColor(EarthlyBranch.named(branch).element);

/** The center of the nine palaces has no trigram, and no color. */
export function trigramColor(name: string) {
  const trigram = trigramNamed(name);
  return trigram && smallElementColor(trigram.element);
}

// biome-ignore format: rows of a table
const STAR_ELEMENTS: Record<string, FiveElement> = {
  贪狼: '水', 巨门: '土', 禄存: '木', 文昌: '木', 廉贞: '土',
  武曲: '金', 破军: '金', 左辅: '土', 右弼: '火',
};

export const starColour = (star: string) => smallElementColor(STAR_ELEMENTS[star]);
