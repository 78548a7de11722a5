import { elementColour } from '../common/element_colour';
import type { Palace } from './engine/palaces';

/** Each palace in the colour of its element; 留连, earth like 空亡, has one of its own. */
export const daojiaPalaceColours: Record<Palace, string> = {
  大安: elementColour('木'),
  留连: 'var(--caution)',
  速喜: elementColour('火'),
  赤口: elementColour('金'),
  小吉: elementColour('水'),
  空亡: elementColour('土'),
};

export const jiangshiPalaceColours: Record<Palace, string> = {
  大安: elementColour('木'),
  留连: elementColour('水'),
  速喜: elementColour('火'),
  赤口: elementColour('金'),
  小吉: elementColour('木'),
  空亡: elementColour('土'),
};
