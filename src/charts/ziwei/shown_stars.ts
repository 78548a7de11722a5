import type { PeriodName, ZiweiBoardState } from './chart_state';
import type { Palace, Star } from './engine/model';
import type { Mutagen } from './engine/names';
import { starsOf } from './engine/palaces';

/** A star as a palace shows it: its name, and below it what there is of the following. */
export interface ShownStar {
  star: Star;
  /** The period that brings a moving star. */
  period?: PeriodName;
  hasBrightness?: boolean;
  /** 自化: what the stem of its own palace makes of the star. */
  own?: Mutagen;
  /** 飞化: what the stem of the opposite palace does. */
  opposite?: Mutagen;
  marks: readonly StarMark[];
}

/** 禄 权 科 or 忌 in the colour of its own or in that of the period that gives it. */
interface StarMark {
  mark: Mutagen;
  period?: PeriodName | 'birth';
  /** Given by the stem of 命宫. */
  outlined?: boolean;
}

/** The stars of a palace, those that periods bring last. */
export function shownStarsOf(board: ZiweiBoardState, palace: Palace): ShownStar[] {
  const { style, isSmall, path, shownLayers } = board;
  const { index, majorStars, minorStars } = palace;
  // A small palace has room for all stars of the birth or for those of the periods.
  const isTriad = style === '三合';
  const stars = isTriad && !(isSmall && path.length > 0) ? starsOf(palace) : [...majorStars, ...minorStars];
  const natal = stars.map((star): ShownStar => ({ star, ...whatStandsBelow(board, index, star) }));
  const moving = (isTriad ? shownLayers : []).flatMap(([period, { stars }]) =>
    (stars?.[index] ?? []).map((star): ShownStar => ({ star, period, marks: [] })),
  );
  return [...natal, ...moving];
}

function whatStandsBelow(board: ZiweiBoardState, index: number, { name, mutagen, brightness, type }: Star) {
  const { style, stemMarks, soulPalace, shownLayers, isSmall, path } = board;
  const own = stemMarks[index].get(name);
  const opposite = stemMarks[(index + 6) % 12].get(name);
  const marks: StarMark[] = [];
  if (style !== '三合') {
    if (mutagen) marks.push({ mark: mutagen });
    const soulMark = stemMarks[soulPalace].get(name);
    if (style === '四化') return { own, marks };
    if (soulMark) marks.push({ mark: soulMark, outlined: true });
    return { own, opposite, marks };
  }
  if (mutagen && board.isShown(0)) marks.push({ mark: mutagen, period: path.length > 0 ? 'birth' : undefined });
  for (const [period, layer] of shownLayers) {
    const mark = layer.marks.get(name);
    if (mark) marks.push({ mark, period });
  }
  const isLesser = type === 'adjective' || type === 'flower' || type === 'helper';
  return { own, opposite, marks, hasBrightness: brightness !== null && !(isSmall && isLesser) };
}

const NAME_LINES = 2;

/** Each star has a column of its own as long as there is room, then it comes below the shortest one. */
export function columnsOf(stars: readonly ShownStar[], most: number): ShownStar[][] {
  const columns: { lines: number; stars: ShownStar[] }[] = [];
  for (const shown of stars) {
    const { hasBrightness, own, opposite, marks } = shown;
    const lines = NAME_LINES + (hasBrightness ? 1 : 0) + (own || opposite ? 1 : 0) + marks.length;
    if (columns.length < most) {
      columns.push({ lines, stars: [shown] });
    } else {
      const shortest = Math.min(...columns.map((column) => column.lines));
      const column = columns.findLast((each) => each.lines === shortest)!;
      column.lines += lines;
      column.stars.push(shown);
    }
  }
  return columns.map((column) => column.stars);
}
