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
export interface StarMark {
  mark: Mutagen;
  period?: PeriodName | 'birth';
  /** Given by the stem of 命宫. */
  outlined?: boolean;
}

/** The stars of a palace, those that periods bring last. */
export function shownStarsOf(board: ZiweiBoardState, palace: Palace): ShownStar[] {
  const { drawing, shownLayers } = board;
  const { index, majorStars, minorStars } = palace;
  const isTriad = drawing === '三合';
  const stars = isTriad ? starsOf(palace) : [...majorStars, ...minorStars];
  const natal = stars.map((star): ShownStar => ({ star, ...whatStandsBelow(board, index, star) }));
  const moving = (isTriad ? shownLayers : []).flatMap(([period, { stars }]) =>
    (stars?.[index] ?? []).map((star): ShownStar => ({ star, period, marks: [] })),
  );
  return [...natal, ...moving];
}

function whatStandsBelow(board: ZiweiBoardState, index: number, { name, mutagen, brightness }: Star) {
  const { drawing, stemMarks, soulPalaceIndex, shownLayers, path } = board;
  const own = stemMarks[index].get(name);
  const opposite = stemMarks[(index + 6) % 12].get(name);
  const marks: StarMark[] = [];
  if (drawing !== '三合') {
    if (mutagen) marks.push({ mark: mutagen });
    const soulMark = stemMarks[soulPalaceIndex].get(name);
    if (drawing === '四化') return { own, marks };
    if (soulMark) marks.push({ mark: soulMark, outlined: true });
    return { own, opposite, marks };
  }
  if (mutagen && board.isShown(0)) marks.push({ mark: mutagen, period: path.length > 0 ? 'birth' : undefined });
  for (const [period, layer] of shownLayers) {
    const mark = layer.marks.get(name);
    if (mark) marks.push({ mark, period });
  }
  return { own, opposite, marks, hasBrightness: brightness !== null };
}
