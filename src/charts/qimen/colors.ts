import { type FiveElement, HeavenlyStem } from '../../calendar_core/core/cycle';
import { ELEMENTS_OF_PALACES, HOME_DOORS, HOME_STARS } from '../casting/qimen_palaces';
import { smallElementColor } from '../components/element_color';

const VIOLET = 'var(--violet)';
const SPIRIT_ELEMENTS: Partial<Record<string, FiveElement>> = {
  蛇: '火',
  阴: '金',
  六: '木',
  虎: '金',
  玄: '水',
  地: '土',
  天: '金',
};

/** Colors of the marks under a text, and of the facts beside the board. */
export const MARK_COLORS = {
  zhiFu: 'var(--accent)',
  zhiShi: VIOLET,
  maStar: 'var(--link)',
  xing: 'var(--link)',
  mu: 'var(--caution)',
  menPo: 'var(--warning)',
};

/** Stars and doors have the color of their home's element. Without one they inherit the text's. */
export function starColour(star: string) {
  if (star === '任禽') return VIOLET;
  return colorOfElement(ELEMENTS_OF_PALACES[HOME_STARS.indexOf(star === '芮禽' ? '天芮' : star)]);
}

export const doorColour = (door: string) =>
  door === '中门' ? undefined : colorOfElement(ELEMENTS_OF_PALACES[HOME_DOORS.indexOf(door)]);

/** Returns the color of a spirit by its name or its character on the earth plate. */
export function spiritColor(spirit: string) {
  if (spirit.endsWith('符')) return VIOLET;
  return colorOfElement([...spirit].map((character) => SPIRIT_ELEMENTS[character]).find(Boolean));
}

/** Returns the color of the palace's own stem, which is the second one if there are two. */
export function stemsColor(stems: readonly string[]) {
  const stem = stems[1] ?? stems[0];
  return stem ? smallElementColor(HeavenlyStem.named(stem).element) : undefined;
}

const colorOfElement = (element?: FiveElement) => element && smallElementColor(element);
