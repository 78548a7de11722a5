import { mod } from '../../../calendar_core/core/numbers';
import type { Astrolabe, Palace, Star } from './model';
import {
  type EarthlyBranchName,
  earthlyBranchKeys,
  type PalaceName,
  type StarName,
  translateKey,
} from './names';

// Palaces are counted from 寅: 0 is 寅, 11 is 丑.

const INDEXES = Array.from({ length: 12 }, (_, index) => index);

// biome-ignore format: rows of a table
const NAMES_FROM_SOUL: readonly PalaceName[] = [
  'soulPalace', 'parentsPalace', 'spiritPalace', 'propertyPalace', 'careerPalace', 'friendsPalace',
  'surfacePalace', 'healthPalace', 'wealthPalace', 'childrenPalace', 'spousePalace', 'siblingsPalace',
];

export const fixIndex = (index: number, count = 12) => mod(index, count);

export const palaceIndexOfBranch = (branch: EarthlyBranchName) =>
  fixIndex(earthlyBranchKeys.indexOf(branch) - 2);

export const branchOfPalaceIndex = (index: number) => earthlyBranchKeys[fixIndex(index + 2)];

/** Returns the opposite palace, then the two others of its triad: 申, 戌 and 午 for 寅. */
export const relatedPalaceIndexes = (index: number) =>
  [6, 8, 4].map((steps) => fixIndex(index + steps));

/**
 * Distributes twelve values around the palaces, the first one at `start`. Returns them in the order
 * of the palaces.
 */
export const layAround = <Value>(values: readonly Value[], start: number, forward = true) =>
  INDEXES.map((index) => values[fixIndex(forward ? index - start : start - index)]);

/** Returns the names of the palaces if the one at `soulIndex` is 命宫. */
export const palaceNamesFrom = (soulIndex: number) => layAround(NAMES_FROM_SOUL, soulIndex);

/** Returns a palace by its index or name. 身宫 and 来因 are the palaces that have these marks. */
export function palaceOf(
  astrolabe: Pick<Astrolabe, 'palaces'>,
  which: number | PalaceName,
): Palace {
  const { palaces } = astrolabe;
  const found =
    typeof which === 'number' ? palaces[which] : palaces.find((palace) => isCalled(palace, which));
  if (!found) {
    throw new RangeError(
      `invalid palace ${typeof which === 'number' ? 'index' : 'name'}: ${which}`,
    );
  }
  return found;
}

function isCalled(palace: Palace, name: PalaceName) {
  if (name === 'originalPalace') return palace.isOriginalPalace;
  return name === 'bodyPalace' ? palace.isBodyPalace : palace.name === name;
}

/** 空宫: whether a palace contains no major star and none of the stars in `alsoCount`. */
export const isEmptyPalace = (palace: Palace, alsoCount: readonly StarName[] = []) =>
  palace.majorStars.every(({ type }) => type !== 'major') && !palaceHasOneOf(palace, alsoCount);

export const palaceHasOneOf = (palace: Palace, stars: readonly StarName[]) =>
  starsOf(palace).some(({ name }) => stars.includes(name));

export const starsOf = ({ majorStars, minorStars, adjectiveStars }: Palace): readonly Star[] => [
  ...majorStars,
  ...minorStars,
  ...adjectiveStars,
];

/** 命 兄 夫 子 财 疾 迁 友 官 田 福 父 */
export const palaceShortName = (name: PalaceName) =>
  name === 'friendsPalace' ? '友' : translateKey(name)[0];

/** In the order of their numbers, from 1. */
const NUMBERED = [
  '命',
  '兄弟',
  '夫妻',
  '子女',
  '财帛',
  '疾厄',
  '迁移',
  '奴仆',
  '官禄',
  '田宅',
  '福德',
  '父母',
];

const withoutGong = (name: string) => name.replaceAll('宫', '');

/** Returns 1 for 命宫 to 12 for 父母宫. Also accepts short names and first characters. */
function palaceNumberOf(name: string) {
  const short = withoutGong(name).replace('交友', '奴仆');
  const index = NUMBERED.findIndex((palace) => palace === short || palace[0] === short);
  return index < 0 ? undefined : index + 1;
}

/** Whether two texts name the same palace: 兄, 兄弟 and 兄弟宫 do. */
export function palaceNameMatch(a: string, b: string) {
  const numberOrText = (name: string) => palaceNumberOf(name) ?? withoutGong(name);
  const first = numberOrText(a);
  return first !== '' && first === numberOrText(b);
}
