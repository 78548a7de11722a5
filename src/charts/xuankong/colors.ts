import { nineStarTable } from '../../calendar_core/data/nine_stars';
import { smallElementColor } from '../components/element_color';

/** Accepts a number, a numeral or a name that begins with one: 9, 九, 九(右弼). */
export function starColour(star: string | number) {
  const { element } = nineStarTable.find(
    ({ number, numeral }) => number === Number(star) || numeral === String(star)[0],
  )!;
  return smallElementColor(element);
}
