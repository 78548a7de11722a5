import type { Size, ZiweiDrawing } from './chart_state';
import type { VisibleStar } from './visible_stars';

// Layouts depend only on the size and the contents of a palace. Contents that don't fit get smaller, then move to
// another row, and in the smallest palaces are omitted with an indicator. A pinch or a double tap enlarges the board to
// show them.

const MIN_FONT_SIZE = 10;
/** Used only if omitting contents isn't enough. */
const FALLBACK_FONT_SIZE = 7;
const FONT_SIZE_STEP = 0.5;
/** The gap between the lines of a column, and the padding of a palace. */
const LINE_GAP = 1;
const PADDING = 4;
/** The width of a star's column, relative to its font size. */
const COLUMN_WIDTH_EM = 1.1;
/** 飞星 and 四化 show few stars, in a larger font than the texts below them. */
const STAR_SCALE = { 飞星: 1.4, 三合: 1, 四化: 1.4 };

/**
 * Returns the font size of everything but the stars. The widest row of a palace has eight characters, the highest
 * column eleven. Contents that can't wrap have six and a half.
 */
export const fontSizeFor = ({ width, height }: Size) =>
  Math.min(Math.max(MIN_FONT_SIZE, Math.min(height / 11, (width - 11) / 8)), (width - 7) / 6.6);

/** What 三合 shows below the stars, as far as there is space. */
interface PalaceFooter {
  /** The number of ages of 流年 and 小限. */
  ages: number;
  /** 博士, 将前 and 岁前: in a column, or in a row above the names of the periods. */
  spirits: 'column' | 'row' | 'none';
  /** Whether contents are omitted. */
  hasMore: boolean;
}

export interface PalaceLayout extends PalaceFooter {
  /** The stars side by side. Some columns have several. */
  columns: readonly (readonly VisibleStar[])[];
  starFontSize: number;
}

interface PalaceContents {
  drawing: ZiweiDrawing;
  stars: readonly VisibleStar[];
  /** The number of names, at birth and in the selected periods. */
  nameCount: number;
  /** The maximum number of characters beside them. */
  maxAsideLength: number;
  hasPeriods: boolean;
  /** Whether 身宫 or 来因 is above stem and branch. */
  hasSeal: boolean;
}

/** Lays out a palace in the largest font that fits. Contents are omitted only if they don't fit in the smallest one. */
export function layoutPalace(contents: PalaceContents, size: Size): PalaceLayout {
  const fontSize = fontSizeFor(size);
  const maxStarSize = Math.max(fontSize, MIN_FONT_SIZE) * STAR_SCALE[contents.drawing];
  const candidates = candidatesFor(contents, fontSize, size).map((candidate) => ({
    candidate,
    blocks: footerBlocksOf(contents, candidate, fontSize, size),
  }));
  for (const { candidate, blocks } of candidates) {
    for (let starSize = maxStarSize; starSize >= MIN_FONT_SIZE; starSize -= FONT_SIZE_STEP) {
      const { columns, fits } = layoutStars(candidate.stars, starSize, size, blocks);
      if (fits) return { ...candidate, columns, starFontSize: starSize };
    }
  }
  const { candidate, blocks } = candidates.at(-1)!;
  let starSize = MIN_FONT_SIZE;
  while (starSize > FALLBACK_FONT_SIZE && !layoutStars(candidate.stars, starSize, size, blocks).fits)
    starSize -= FONT_SIZE_STEP;
  return {
    ...candidate,
    columns: layoutStars(candidate.stars, starSize, size, blocks).columns,
    starFontSize: starSize,
  };
}

type Candidate = PalaceFooter & { stars: readonly VisibleStar[] };

/** Returns the contents to try, from everything to only the most important. */
function candidatesFor({ drawing, stars, hasPeriods }: PalaceContents, fontSize: number, { width }: Size): Candidate[] {
  if (drawing !== '三合') return [{ stars, ages: 0, spirits: 'none', hasMore: false }];
  const spirits = !hasPeriods || width >= 8 * fontSize + 11 ? 'column' : width >= 7 * fontSize + 13 ? 'row' : 'none';
  const ages = hasPeriods ? 0 : Math.min(Math.floor((width / fontSize - 3.6) / 1.4), 5);
  const all: Candidate = { stars, ages, spirits, hasMore: spirits === 'none' };
  const plain = stars.map((shown) => (isLesser(shown) ? { ...shown, hasBrightness: false } : shown));
  const short: Candidate = { ...all, stars: plain, ages: 0, hasMore: true };
  const bare: Candidate = { ...short, spirits: 'none' };
  const first = stars.filter((shown) => !isLesser(shown));
  const names = first.map((shown) => ({ ...shown, hasBrightness: false }));
  return [all, short, bare, { ...bare, stars: first }, { ...bare, stars: names }];
}

const isLesser = ({ star: { type }, period }: VisibleStar) =>
  !period && (type === 'adjective' || type === 'flower' || type === 'helper');

/** Contents at the bottom of a palace, between two points of its width. Stars fill the space above them. */
interface FooterBlock {
  from: number;
  to: number;
  height: number;
}

function footerBlocksOf(
  { drawing, nameCount, maxAsideLength, hasPeriods, hasSeal }: PalaceContents,
  footer: PalaceFooter,
  fontSize: number,
  size: Size,
): FooterBlock[] {
  const { width, height } = size;
  if (drawing === '四化') {
    const table = { from: 0, to: width, height: 0.28 * height + fontSize + LINE_GAP };
    return hasSeal ? [table, { from: width - fontSize - 6, to: width, height: 0.6 * height }] : [table];
  }
  const seal = hasSeal ? 2 * fontSize + 5 : 0;
  const lines = (count: number) => count * (fontSize + LINE_GAP);
  if (drawing === '飞星') return [{ from: 0, to: width, height: Math.max(lines(4), lines(2) + seal) }];
  // In 三合, spirits and ages are on the left, the names of the palace in the middle, its stem and branch on the right.
  const { ages, spirits, hasMore } = footer;
  const pillar = width - PADDING - fontSize;
  const left = (spirits === 'column' ? 3 : 0) + (ages > 0 ? 2 : 0);
  const wraps = maxAsideLength > 0 && width < ((spirits === 'column' ? 2 : 0) + maxAsideLength + 3) * fontSize + 10;
  const middle = nameCount + (hasPeriods ? 0 : 1) + (spirits === 'row' ? 1 : 0) + (wraps ? 1 : 0);
  return [
    { from: 0, to: ages > 0 ? pillar : (spirits === 'column' ? 2.2 : 1.2) * fontSize, height: lines(left) },
    {
      from: pillar - (spirits === 'row' ? 6.6 : Math.max(maxAsideLength + 2, hasPeriods ? 0 : 4) + 0.5) * fontSize,
      to: pillar,
      height: lines(middle),
    },
    { from: pillar, to: width, height: lines(hasMore ? 5 : 4) + (hasPeriods ? 0 : seal) },
  ];
}

const NAME_LINES = 2;

/** The lines of a star: its name, and the details below it. */
const linesOf = ({ hasBrightness, own, opposite, mutagens }: VisibleStar) =>
  NAME_LINES + (hasBrightness ? 1 : 0) + (own || opposite ? 1 : 0) + mutagens.length;

/**
 * Gives each star its own column while there is space. The others go where most is left, if possible to stars of their
 * kind.
 */
function layoutStars(
  stars: readonly VisibleStar[],
  fontSize: number,
  { width, height }: Size,
  blocks: readonly FooterBlock[],
) {
  const columnWidth = COLUMN_WIDTH_EM * fontSize;
  const maxColumns = Math.max(1, Math.floor((width - PADDING) / columnWidth));
  const heightOf = (star: VisibleStar) => linesOf(star) * (fontSize + LINE_GAP);
  const columns = stars.slice(0, maxColumns).map((first, i, { length }) => {
    // Moving stars are on the right.
    const x = first.period ? width - PADDING / 2 - (length - i) * columnWidth : PADDING / 2 + i * columnWidth;
    const below = blocks.filter(({ from, to }) => from < x + columnWidth && x < to);
    const free = height - PADDING - Math.max(0, ...below.map((pile) => pile.height));
    return { stars: [first], free: free - heightOf(first) };
  });
  for (const star of stars.slice(maxColumns)) {
    const needed = heightOf(star);
    const sameKind = columns.filter((column) => !column.stars[0].period === !star.period && column.free >= needed);
    const column = (sameKind.length > 0 ? sameKind : columns).reduce((best, next) =>
      next.free >= best.free ? next : best,
    );
    column.stars.push(star);
    column.free -= needed;
  }
  return { columns: columns.map((column) => column.stars), fits: columns.every(({ free }) => free >= 0) };
}
