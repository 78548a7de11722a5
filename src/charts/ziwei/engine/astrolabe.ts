import { twoDigits } from '../../../calendar_core/core/numbers';
import type { SolarDate } from '../../../calendar_core/core/solar_date';
import { adjectiveStarsOf } from './adjective_stars';
import {
  type BirthFacts,
  birthFactsOf,
  branchKeyOf,
  fiveElementsClassOf,
  palacePillar,
  stemKeyOf,
} from './birth_facts';
import type { ZiweiEngineConfig } from './config';
import type { Astrolabe, AstrolabeInput, Palace } from './model';
import { HOUR_TEXTS, SIGN_TEXTS, type StarName, translateKey } from './names';
import { branchOfPalaceIndex, palaceNamesFrom, palaceOf } from './palaces';
import {
  agesOf,
  boshi12Of,
  changsheng12Of,
  decadalsOf,
  jiangqian12Of,
  suiqian12Of,
  yearliesOf,
} from './periods';
import { chineseDateOf, pillarsOf, ziweiTimeIndex } from './pillars';
import { majorStarsOf, minorStarsOf } from './stars';

/** 命主 by the branch of 命宫 and 身主 by the year of birth, from 子 on. */
// biome-ignore format: rows of a table
const SOUL_STARS: readonly StarName[] = [
  'tanLangMaj', 'juMenMaj', 'luCunMin', 'wenQuMin', 'lianZhenMaj', 'wuQuMaj',
  'poJunMaj', 'wuQuMaj', 'lianZhenMaj', 'wenQuMin', 'luCunMin', 'juMenMaj',
];
const BODY_STARS: readonly StarName[] = [
  'huoXingMin',
  'tianXiangMaj',
  'tianLiangMaj',
  'tianTongMaj',
  'wenChangMin',
  'tianJiMaj',
];

/** The day of each month, starting with January, on which the sun enters the next sign. */
const SIGN_DAYS = [20, 19, 21, 20, 21, 22, 23, 23, 23, 24, 23, 22];

export function buildAstrolabe(input: AstrolabeInput, config: ZiweiEngineConfig): Astrolabe {
  const facts = birthFactsOf(input, config);
  const { birth } = input;
  const pillars = pillarsOf(input, config);
  const { year, lunar, soul, body } = facts;
  const timeIndex = ziweiTimeIndex(birth.hour);
  const soulBranch = palacePillar(year, soul).branch;
  return {
    config,
    gender: translateKey(facts.gender),
    birthYear: facts.yearNumber,
    solarDate: birth.dateText,
    lunarDate: lunar.text,
    chineseDate: pillars.text,
    rawDates: chineseDateOf(pillars),
    time: Object.values(HOUR_TEXTS)[timeIndex],
    timeRange: timeRangeOf(timeIndex),
    sign: signOfSolarDate(birth.date),
    zodiac: year.branch.zodiac,
    earthlyBranchOfSoulPalace: branchOfPalaceIndex(soul),
    natalSoulPalace: soul,
    earthlyBranchOfBodyPalace: branchOfPalaceIndex(body),
    soul: SOUL_STARS[soulBranch.index],
    body: BODY_STARS[year.branch.index % 6],
    fiveElementsClass: fiveElementsClassOf(facts),
    palaces: palacesOf(facts),
  };
}

/** The 地 chart: the palace of 身宫 becomes 命宫. */
export const astrolabeFromBodyPalace = (input: AstrolabeInput, config: ZiweiEngineConfig) =>
  rotatedAstrolabe(input, 'bodyPalace', config);

/** The 人 chart: the palace of 福德 becomes 命宫. */
export const astrolabeFromSpiritPalace = (input: AstrolabeInput, config: ZiweiEngineConfig) =>
  rotatedAstrolabe(input, 'spiritPalace', config);

/**
 * Names, major stars, 长生 and decades follow the new 命宫. All else, including the mark of 身宫,
 * stays as at birth.
 */
function rotatedAstrolabe(
  input: AstrolabeInput,
  newSoulPalace: 'bodyPalace' | 'spiritPalace',
  config: ZiweiEngineConfig,
): Astrolabe {
  const natal = buildAstrolabe(input, config);
  const soul = palaceOf(natal, newSoulPalace).index;
  const facts = { ...birthFactsOf(input, config), soul };
  const valuesAt = valuesFromSoulPalace(facts);
  return {
    ...natal,
    earthlyBranchOfSoulPalace: branchOfPalaceIndex(soul),
    fiveElementsClass: fiveElementsClassOf(facts),
    palaces: natal.palaces.map((palace, index) => ({ ...palace, ...valuesAt(index) })),
  };
}

function palacesOf(facts: BirthFacts): Palace[] {
  const { year, body } = facts;
  const valuesAt = valuesFromSoulPalace(facts);
  const minorStars = minorStarsOf(facts);
  const adjectiveStars = adjectiveStarsOf(facts);
  const boshi12 = boshi12Of(facts);
  const jiangqian12 = jiangqian12Of(facts);
  const suiqian12 = suiqian12Of(facts);
  const ages = agesOf(facts);
  const yearlies = yearliesOf(facts);
  return minorStars.map((_, index) => {
    const pillar = palacePillar(year, index);
    const { name, majorStars, changsheng12, decadal } = valuesAt(index);
    return {
      index,
      name,
      isBodyPalace: index === body,
      // The last two palaces, 子 and 丑, repeat the stems of the first two.
      isOriginalPalace: index < 10 && pillar.stem === year.stem,
      heavenlyStem: stemKeyOf(pillar),
      earthlyBranch: branchKeyOf(pillar),
      majorStars,
      minorStars: minorStars[index],
      adjectiveStars: adjectiveStars[index],
      changsheng12,
      boshi12: boshi12[index],
      jiangqian12: jiangqian12[index],
      suiqian12: suiqian12[index],
      decadal,
      ages: ages[index],
      yearlies: yearlies[index],
    };
  });
}

/** Values that depend on the distance of a palace from 命宫. */
function valuesFromSoulPalace(facts: BirthFacts) {
  const names = palaceNamesFrom(facts.soul);
  const majorStars = majorStarsOf(facts);
  const changsheng12 = changsheng12Of(facts);
  const decadals = decadalsOf(facts);
  return (index: number) => ({
    name: names[index],
    majorStars: majorStars[index],
    changsheng12: changsheng12[index],
    decadal: decadals[index],
  });
}

/** 11:00~13:00 */
function timeRangeOf(timeIndex: number) {
  const start = Math.max(0, 2 * timeIndex - 1);
  const end = Math.min(24, 2 * timeIndex + 1) % 24;
  return `${twoDigits(start)}:00~${twoDigits(end)}:00`;
}

function signOfSolarDate({ month, day }: SolarDate) {
  const signs = Object.values(SIGN_TEXTS);
  return signs[(month + (day >= SIGN_DAYS[month - 1] ? 9 : 8)) % 12];
}
