import { mod } from '../../../calendar_core/core/numbers';
import type { Astrolabe, Palace } from './model';
import { type EarthlyBranchName, earthlyBranchNames, type PalaceName, type StarName } from './names';

/** Palaces are counted from 寅: 0 is 寅, 11 is 丑. */

const INDEXES = Array.from({ length: 12 }, (_, index) => index);

const NAMES_FROM_SOUL: readonly PalaceName[] = [
  ...(['soulPalace', 'parentsPalace', 'spiritPalace', 'propertyPalace', 'careerPalace', 'friendsPalace'] as const),
  ...(['surfacePalace', 'healthPalace', 'wealthPalace', 'childrenPalace', 'spousePalace', 'siblingsPalace'] as const),
];

/** Every way in which a palace is written; the place in the list is its number. */
const SPELLINGS = [
  ...['命宫 命', '兄弟宫 兄弟 兄', '夫妻宫 夫妻 夫', '子女宫 子女 子', '财帛宫 财帛 财', '疾厄宫 疾厄 疾'],
  ...[
    '迁移宫 迁移 迁',
    '奴仆宫 奴仆 奴 交友 交友宫',
    '官禄宫 官禄 官',
    '田宅宫 田宅 田',
    '福德宫 福德 福',
    '父母宫 父母 父',
  ],
].map((names) => names.split(' '));

export const fixIndex = (index: number, count = 12) => mod(index, count);

export const palaceIndexOfBranch = (branch: EarthlyBranchName) => fixIndex(earthlyBranchNames.indexOf(branch) - 2);

export const branchOfPalaceIndex = (index: number) => earthlyBranchNames[fixIndex(index + 2)];

/** The opposite palace, then the two others of its triad: for 寅 申, 戌 and 午. */
export const relatedPalaceIndexes = (index: number) => [6, 8, 4].map((steps) => fixIndex(index + steps));

/** Lays twelve values around the palaces, the first one at `start`; the result stands in the order of the palaces. */
export const layAround = <Value>(values: readonly Value[], start: number, forward = true) =>
  INDEXES.map((index) => values[fixIndex(forward ? index - start : start - index)]);

/** The names that the palaces take when the one at `soulIndex` is 命宫. */
export const palaceNamesFrom = (soulIndex: number) => layAround(NAMES_FROM_SOUL, soulIndex);

/** The palace at an index or of a name; 身宫 and 来因 are the palaces that carry these marks. */
export function palaceOf(astrolabe: Pick<Astrolabe, 'palaces'>, which: number | PalaceName): Palace {
  const { palaces } = astrolabe;
  const found = typeof which === 'number' ? palaces[which] : palaces.find((palace) => isCalled(palace, which));
  if (!found) throw new RangeError(`invalid palace ${typeof which === 'number' ? 'index' : 'name'}: ${which}`);
  return found;
}

function isCalled(palace: Palace, name: PalaceName) {
  if (name === 'originalPalace') return palace.isOriginalPalace;
  return name === 'bodyPalace' ? palace.isBodyPalace : palace.name === name;
}

/** 空宫: no major star stands in the palace, and none of those that also count. */
export const isEmptyPalace = (palace: Palace, alsoCount: readonly StarName[] = []) =>
  palace.majorStars.length === 0 && !palaceHasOneOf(palace, alsoCount);

export const palaceHasOneOf = ({ majorStars, minorStars, adjectiveStars }: Palace, stars: readonly StarName[]) =>
  [...majorStars, ...minorStars, ...adjectiveStars].some(({ name }) => stars.includes(name));

/** 1 for 命宫 to 12 for 父母宫. */
export function palaceNumberOf(name: string) {
  const index = SPELLINGS.findIndex((names) => names.includes(name));
  return index < 0 ? undefined : index + 1;
}

/** Whether two texts name the same palace: 兄, 兄弟 and 兄弟宫 do. */
export function palaceNameMatch(a: string, b: string) {
  const [shortA, shortB] = [a, b].map((name) => name.replaceAll('宫', ''));
  if (a === b || (shortA !== '' && shortA === shortB)) return true;
  const number = palaceNumberOf(shortA);
  return number !== undefined && number === palaceNumberOf(shortB);
}
