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
  const natal = isTriad ? starsOf(palace) : [...majorStars, ...minorStars];
  const visible: VisibleStar[] = natal.map((star) => ({
    star,
    ...annotationsOf(board, index, star),
  }));
  if (!isTriad) return visible;
  for (const [period, { stars }] of shownLayers) {
    for (const star of stars?.[index] ?? []) visible.push({ star, period, mutagens: [] });
  }
  return visible;
}

/** Each drawing shows other details of a star. */
function annotationsOf(
  board: ZiweiBoardState,
  index: number,
  star: Star,
): Omit<VisibleStar, 'star'> {
  const { drawing, stemMutagens, soulPalaceIndex } = board;
  const own = stemMutagens[index].get(star.name);
  const opposite = stemMutagens[(index + 6) % 12].get(star.name);
  if (drawing === '三合') {
    return {
      own,
      opposite,
      mutagens: mutagensByPeriod(board, star),
      hasBrightness: star.brightness !== null,
    };
  }
  const mutagens: VisibleMutagen[] = star.mutagen ? [{ mutagen: star.mutagen }] : [];
  if (drawing === '四化') return { own, mutagens };
  const soulMutagen = stemMutagens[soulPalaceIndex].get(star.name);
  if (soulMutagen) mutagens.push({ mutagen: soulMutagen, outlined: true });
  return { own, opposite, mutagens };
}

/** Returns the mutagens that a star has by birth and in the selected periods. */
function mutagensByPeriod(board: ZiweiBoardState, star: Star): VisibleMutagen[] {
  const mutagens: VisibleMutagen[] = [];
  if (star.mutagen && board.isLayerShown(0)) {
    mutagens.push({ mutagen: star.mutagen, period: board.path.length > 0 ? 'birth' : undefined });
  }
  for (const [period, layer] of board.shownLayers) {
    const mutagen = layer.mutagens.get(star.name);
    if (mutagen) mutagens.push({ mutagen, period });
  }
  return mutagens;
}
