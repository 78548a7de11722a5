/** The colors of a wheel. Those of the elements and of 吉凶 are the application's own. */
export interface WheelPalette {
  /** Texts: bodies and center; branches and palaces; mansions and rulers; numbers. */
  readonly ink: string;
  readonly strong: string;
  readonly soft: string;
  readonly number: string;
  readonly shensha: string;
  readonly yearShensha: string;
  readonly qimen: string;
  readonly redText: string;
  /** Lines. */
  readonly line: string;
  readonly tick: string;
  readonly red: string;
  readonly blue: string;
  /** Backgrounds of the rings. */
  readonly backgrounds: Readonly<Record<RingBackground, string>>;
  /** 日 月 水 金 火 木 土 计 罗 孛 炁 */
  readonly bodies: readonly string[];
  /** The colors of the five planets by their motion: none, 伏, 留, 速, 迟, 逆. */
  readonly motion: readonly string[];
}

/** The kind of a ring, a key of `WheelPalette.backgrounds`. */
export type RingBackground = 'outer' | 'plain' | 'bodies' | 'mansions' | 'shensha' | 'yearBodies';

/** Cell colors of the mansions by their lords. Texts on them are dark in both themes. */
export const MANSION_COLORS_BY_LORD = [
  '#b0e2ff',
  '#54ff9f',
  '#ff8247',
  '#fffacd',
  '#c1ffc1',
  '#ffb6c1',
  '#ff6a6a',
];
export const TEXT_ON_CELL = '#1e293b';

const lines = { line: '#64748b', red: '#f44336' };

const bodyColors = (sun: string, moon: string, elements: readonly string[]) => {
  const [water, metal, fire, wood, earth] = elements;
  return [sun, moon, water, metal, fire, wood, earth, earth, fire, water, wood];
};

const LIGHT: WheelPalette = {
  ...lines,
  ink: '#1e293b',
  strong: '#334155',
  soft: '#475569',
  number: '#64748b',
  shensha: '#2e7d32',
  yearShensha: '#1e40af',
  qimen: '#0000ff',
  redText: '#c81e1e',
  tick: '#94a3b8',
  blue: '#0055ff',
  backgrounds: {
    outer: '#ffffff',
    plain: '#f8fafc',
    bodies: '#f1f5f9',
    mansions: '#e2e8f0',
    shensha: '#f1faf2',
    yearBodies: '#f1f5ff',
  },
  bodies: bodyColors('#4d7c0f', '#be185d', ['#166abb', '#876300', '#c33131', '#007942', '#8b4500']),
  motion: ['', '#64748b', '#0e7490', '#7c3aed', '#b45309', '#c81e1e'],
};

const DARK: WheelPalette = {
  ...lines,
  ink: '#e2e8f0',
  strong: '#cbd5e1',
  soft: '#94a3b8',
  number: '#8494a8',
  shensha: '#9ae6b4',
  yearShensha: '#93c5fd',
  qimen: '#93c5fd',
  redText: '#f87171',
  tick: '#475569',
  blue: '#4d8dff',
  backgrounds: {
    outer: '#1e293b',
    plain: '#0b1220',
    bodies: '#1e293b',
    mansions: '#111827',
    shensha: '#0f1f1a',
    yearBodies: '#0f172a',
  },
  bodies: bodyColors('#a3e635', '#f472b6', ['#4aa3ff', '#ffd700', '#ff6161', '#00ee76', '#d8904f']),
  motion: ['', '#94a3b8', '#22d3ee', '#a78bfa', '#fbbf24', '#f87171'],
};

export const wheelPalette = (dark: boolean) => (dark ? DARK : LIGHT);
