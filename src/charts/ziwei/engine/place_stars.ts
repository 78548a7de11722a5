import { EarthlyBranch } from '../../../calendar_core/core/cycle';
import { type BirthFacts, stemKeyOf } from './birth_facts';
import type { Scope, Star, StarsByPalace, StarType } from './model';
import type { StarName } from './names';
import { fixIndex } from './palaces';
import { mutagenIndexOfStar, starBrightness } from './star_tables';

/** Stars of one type with the indexes of their palaces, in display order. */
export type Placement = readonly [type: StarType, stars: Partial<Record<StarName, number>>];

/** Returns the index of the palace of a branch: 0 for 寅. */
export const palaceIndexAt = (branch: string) => fixIndex(EarthlyBranch.named(branch).index - 2);

/** Returns a palace from a row of branches, one for each stem, branch, month or the like. */
export const pick = (branches: string, index: number) => palaceIndexAt(branches[index]);

/** Distributes stars to their palaces, with their brightness and mutagen at birth. */
export function placeNatalStars({ year, config }: BirthFacts, placements: readonly Placement[]) {
  const stem = stemKeyOf(year);
  return placeStars(placements, 'origin', (name, index) => ({
    brightness: starBrightness(name, index, config),
    mutagen: mutagenIndexOfStar(name, stem, config),
  }));
}

const NEITHER = { brightness: null, mutagen: null };

export function placeStars(
  placements: readonly Placement[],
  scope: Scope,
  brightnessAndMutagenOf: (
    name: StarName,
    index: number,
  ) => Pick<Star, 'brightness' | 'mutagen'> = () => NEITHER,
): StarsByPalace {
  const palaces: Star[][] = Array.from({ length: 12 }, () => []);
  for (const [type, stars] of placements) {
    for (const [key, place] of Object.entries(stars)) {
      const name = key as StarName;
      const index = fixIndex(place);
      palaces[index].push({ name, type, scope, ...brightnessAndMutagenOf(name, index) });
    }
  }
  return palaces;
}
