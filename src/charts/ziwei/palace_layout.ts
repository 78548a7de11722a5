import type { Size, ZiweiDrawing } from './chart_state';
import type { VisibleStar } from './visible_stars';

// Layouts depend only on the size and the contents of a palace. Contents that don't fit get
// smaller, then move to another row, and in the smallest palaces are omitted with an indicator. A
// pinch or a double tap enlarges the board to show them.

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
 * Returns the font size of everything but the stars. The widest row of a palace has eight
 * characters, the highest column eleven. Contents that can't wrap have six and a half.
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

/**
 * Lays out a palace in the largest font that fits. Contents are omitted only if they don't fit in
 * the smallest one.
 */
export function layoutPalace(contents: PalaceContents, size: Size): PalaceLayout {
  const fontSize = fontSizeFor(size);
  const maxStarSize = Math.max(fontSize, MIN_FONT_SIZE) * STAR_SCALE[contents.drawing];
  const layoutOf = (candidate: Candidate, maxSize: number, minSize: number) => {
    const blocks = footerBlocksOf(contents, candidate, fontSize, size);
    return { ...candidate, ...fitStars(candidate.stars, maxSize, minSize, size, blocks) };
  };
  const candidates = candidatesFor(contents, fontSize, size);
  for (const candidate of candidates) {
    const layout = layoutOf(candidate, maxStarSize, MIN_FONT_SIZE);
    if (layout.fits) return layout;
  }
  return layoutOf(candidates.at(-1)!, MIN_FONT_SIZE, FALLBACK_FONT_SIZE);
}

type Candidate = PalaceFooter & { stars: readonly VisibleStar[] };

/** Returns the contents to try, from everything to only the most important. */
function candidatesFor(
  { drawing, stars, hasPeriods }: PalaceContents,
  fontSize: number,
  { width }: Size,
): Candidate[] {
  if (drawing !== '三合') return [{ stars, ages: 0, spirits: 'none', hasMore: false }];
  const spirits = hasPeriods ? spiritsBesidePeriods(fontSize, width) : 'column';
  const ages = hasPeriods ? 0 : Math.min(Math.floor((width / fontSize - 3.6) / 1.4), 5);
  const all: Candidate = { stars, ages, spirits, hasMore: spirits === 'none' };
  const plain = stars.map((shown) =>
    isLesser(shown) ? { ...shown, hasBrightness: false } : shown,
  );
  const short: Candidate = { ...all, stars: plain, ages: 0, hasMore: true };
  const bare: Candidate = { ...short, spirits: 'none' };
  const first = stars.filter((shown) => !isLesser(shown));
  const names = first.map((shown) => ({ ...shown, hasBrightness: false }));
  return [all, short, bare, { ...bare, stars: first }, { ...bare, stars: names }];
}

function spiritsBesidePeriods(fontSize: number, width: number) {
  if (width >= 8 * fontSize + 11) return 'column';
  return width >= 7 * fontSize + 13 ? 'row' : 'none';
}

const isLesser = ({ star: { type }, period }: VisibleStar) =>
  !period && (type === 'adjective' || type === 'flower' || type === 'helper');

/** Contents at a palace's bottom, between two points of its width. Stars fill the space above. */
interface FooterBlock {
  from: number;
  to: number;
  height: number;
}

function footerBlocksOf(
  contents: PalaceContents,
  footer: PalaceFooter,
  fontSize: number,
  { width, height }: Size,
): FooterBlock[] {
  const { drawing, hasSeal } = contents;
  if (drawing === '三合') return triadFooterBlocks(contents, footer, fontSize, width);
  if (drawing === '飞星') {
    const besideSeal = linesHeight(2, fontSize) + (hasSeal ? sealHeight(fontSize) : 0);
    return [{ from: 0, to: width, height: Math.max(linesHeight(4, fontSize), besideSeal) }];
  }
  const table = { from: 0, to: width, height: 0.28 * height + fontSize + LINE_GAP };
  return hasSeal
    ? [table, { from: width - fontSize - 6, to: width, height: 0.6 * height }]
    : [table];
}

/**
 * Spirits and ages are on the left, the names of the palace in the middle, its stem and branch on
 * the right.
 */
function triadFooterBlocks(
  { nameCount, maxAsideLength, hasPeriods, hasSeal }: PalaceContents,
  { ages, spirits, hasMore }: PalaceFooter,
  fontSize: number,
  width: number,
): FooterBlock[] {
  const hasSpiritColumn = spirits === 'column';
  const hasSpiritRow = spirits === 'row';
  const hasAges = ages > 0;
  const right = width - PADDING - fontSize;

  const leftLines = (hasSpiritColumn ? 3 : 0) + (hasAges ? 2 : 0);
  const leftWidth = hasAges ? right : 2.2 * fontSize;

  const wraps =
    maxAsideLength > 0 && width < ((hasSpiritColumn ? 2 : 0) + maxAsideLength + 3) * fontSize + 10;
  const middleLines = nameCount + (hasPeriods ? 0 : 1) + (hasSpiritRow ? 1 : 0) + (wraps ? 1 : 0);
  const middleWidth =
    (hasSpiritRow ? 6.6 : Math.max(maxAsideLength + 2, hasPeriods ? 0 : 4) + 0.5) * fontSize;

  const rightHeight =
    linesHeight(hasMore ? 5 : 4, fontSize) + (hasSeal && !hasPeriods ? sealHeight(fontSize) : 0);
  return [
    { from: 0, to: leftWidth, height: linesHeight(leftLines, fontSize) },
    { from: right - middleWidth, to: right, height: linesHeight(middleLines, fontSize) },
    { from: right, to: width, height: rightHeight },
  ];
}

const linesHeight = (count: number, fontSize: number) => count * (fontSize + LINE_GAP);
const sealHeight = (fontSize: number) => 2 * fontSize + 5;

const NAME_LINES = 2;

/** The lines of a star: its name, and the details below it. */
const linesOf = ({ hasBrightness, own, opposite, mutagens }: VisibleStar) =>
  NAME_LINES + (hasBrightness ? 1 : 0) + (own || opposite ? 1 : 0) + mutagens.length;

/** Lays out stars in the largest font that fits, or in the smallest if none does. */
function fitStars(
  stars: readonly VisibleStar[],
  maxFontSize: number,
  minFontSize: number,
  size: Size,
  blocks: readonly FooterBlock[],
) {
  let starFontSize = maxFontSize;
  let layout = layoutStars(stars, starFontSize, size, blocks);
  while (!layout.fits && starFontSize - FONT_SIZE_STEP >= minFontSize) {
    starFontSize -= FONT_SIZE_STEP;
    layout = layoutStars(stars, starFontSize, size, blocks);
  }
  return { ...layout, starFontSize };
}

/**
 * Gives each star its own column while there is space. The others go where most is left, if
 * possible to stars of their kind.
 */
function layoutStars(
  stars: readonly VisibleStar[],
  fontSize: number,
  { width, height }: Size,
  blocks: readonly FooterBlock[],
) {
  const columnWidth = COLUMN_WIDTH_EM * fontSize;
  const maxColumns = Math.max(1, Math.floor((width - PADDING) / columnWidth));
  const heightOf = (star: VisibleStar) => linesHeight(linesOf(star), fontSize);
  const columns = stars.slice(0, maxColumns).map((first, i, { length }) => {
    // Moving stars are on the right.
    const x = first.period
      ? width - PADDING / 2 - (length - i) * columnWidth
      : PADDING / 2 + i * columnWidth;
    const below = blocks.filter(({ from, to }) => from < x + columnWidth && x < to);
    const free = height - PADDING - Math.max(0, ...below.map((pile) => pile.height));
    return { stars: [first], free: free - heightOf(first) };
  });
  for (const star of stars.slice(maxColumns)) {
    const needed = heightOf(star);
    const sameKind = columns.filter(
      (column) => !column.stars[0].period === !star.period && column.free >= needed,
    );
    const column = (sameKind.length > 0 ? sameKind : columns).reduce((best, next) =>
      next.free >= best.free ? next : best,
    );
    column.stars.push(star);
    column.free -= needed;
  }
  return {
    columns: columns.map((column) => column.stars),
    fits: columns.every(({ free }) => free >= 0),
  };
}
