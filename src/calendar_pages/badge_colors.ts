import { trigramNamed } from '../charts/casting/hexagrams';

/** Text and fill color of a badge, the same in both themes. */
export interface BadgeColors {
  text: string;
  fill: string;
}

const PLAIN: BadgeColors = { text: '#000000', fill: '#e0e0e0' };
const BLUE: BadgeColors = { text: '#166abb', fill: '#e3f2fd' };
const RED: BadgeColors = { text: '#c33131', fill: '#ffebee' };

const ELEMENTS: Record<string, BadgeColors> = {
  金: { text: '#876300', fill: '#fff8e1' },
  木: { text: '#007942', fill: '#e8f5e9' },
  土: { text: '#5d4037', fill: '#efebe9' },
  火: RED,
  水: BLUE,
};

const HOUSE_POSITIONS: Record<string, BadgeColors> = {
  桃花位: { text: '#c2185b', fill: '#fce4ec' },
  偏财位: { text: '#876300', fill: '#fffde7' },
  正财位: { text: '#876300', fill: '#fff9c4' },
  喜神位: { text: '#6a3fb5', fill: '#f3e5f5' },
  病符位: { text: '#616161', fill: '#f5f5f5' },
  文昌位: BLUE,
  五黄煞: { text: '#a84300', fill: '#fff3e0' },
  破财位: RED,
  是非位: { text: '#3f51b5', fill: '#e8eaf6' },
};

/** Colors of verdicts such as "大吉", "安神" or "小凶". */
export function verdictColors(verdict: string): BadgeColors {
  if (/[吉安]/.test(verdict)) return BLUE;
  return verdict.includes('凶') ? RED : { text: '#000000', fill: '#cfd8dc' };
}

/** Returns the colors of an element that the text contains. */
export function elementColors(text: string): BadgeColors {
  const element = Object.keys(ELEMENTS).find((name) => text.includes(name));
  return element ? ELEMENTS[element] : PLAIN;
}

export const trigramColors = (name: string): BadgeColors =>
  elementColors(trigramNamed(name)?.element ?? '');

/** Returns the colors for what a star means in a house, such as 桃花位. */
export const housePositionColors = (word: string): BadgeColors => HOUSE_POSITIONS[word] ?? PLAIN;
