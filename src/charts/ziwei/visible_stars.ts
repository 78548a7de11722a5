import type { PeriodName, ZiweiBoardState } from './chart_state';
import type { Palace, Star } from './engine/model';
import type { Mutagen } from './engine/names';
import { starsOf } from './engine/palaces';

/** A star as shown in a palace: its name, and the details below it. */
export interface VisibleStar {
  star: Star;
  /** The period that a moving star belongs to. */
  period?: PeriodName;
  hasBrightness?: boolean;
  /** 自化: the mutagen that the stem of its own palace gives to the star. */
  own?: Mutagen;
  /** 飞化: the one that the stem of the opposite palace gives. */
  opposite?: Mutagen;
  mutagens: readonly VisibleMutagen[];
}

/** 禄 权 科 or 忌, in its own color or in that of the period that gives it. */
export interface VisibleMutagen {
  mutagen: Mutagen;
  period?: PeriodName | 'birth';
  /** Whether the stem of 命宫 gives it. */
  outlined?: boolean;
}

/** Returns the stars of a palace, those of periods last. */
export function visibleStarsOf(board: ZiweiBoardState, palace: Palace): VisibleStar[] {
  const { drawing, shownLayers } = board;
  const { index, majorStars, minorStars } = palace;
  const isTriad = drawing === '三合';
  const stars = isTriad ? starsOf(palace) : [...majorStars, ...minorStars];
  const natal = stars.map((star): VisibleStar => ({ star, ...annotationsOf(board, index, star) }));
  const moving = (isTriad ? shownLayers : []).flatMap(([period, { stars }]) =>
    (stars?.[index] ?? []).map((star): VisibleStar => ({ star, period, mutagens: [] })),
  );
  return [...natal, ...moving];
}

function annotationsOf(board: ZiweiBoardState, index: number, { name, mutagen, brightness }: Star) {
  const { drawing, stemMutagens, soulPalaceIndex, shownLayers, path } = board;
  const own = stemMutagens[index].get(name);
  const opposite = stemMutagens[(index + 6) % 12].get(name);
  const mutagens: VisibleMutagen[] = [];
  if (drawing !== '三合') {
    if (mutagen) mutagens.push({ mutagen });
    const soulMutagen = stemMutagens[soulPalaceIndex].get(name);
    if (drawing === '四化') return { own, mutagens };
    if (soulMutagen) mutagens.push({ mutagen: soulMutagen, outlined: true });
    return { own, opposite, mutagens };
  }
  if (mutagen && board.isLayerShown(0)) mutagens.push({ mutagen, period: path.length > 0 ? 'birth' : undefined });
  for (const [period, layer] of shownLayers) {
    const mutagen = layer.mutagens.get(name);
    if (mutagen) mutagens.push({ mutagen, period });
  }
  return { own, opposite, mutagens, hasBrightness: brightness !== null };
}
