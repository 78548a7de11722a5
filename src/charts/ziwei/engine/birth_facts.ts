import { AlmanacLunarDate } from '../../../calendar_core/almanac/almanac_lunar_date';
import { Ganzhi } from '../../../calendar_core/core/cycle';
import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { pillarYearAt } from '../../../calendar_core/core/pillars';
import { validateLocalDateTime, validateOneOf } from '../../casting/validation';
import { type DivideType, validateZiweiConfig, type ZiweiEngineConfig } from './config';
import type { AstrolabeInput } from './model';
import {
  type EarthlyBranchName,
  earthlyBranchKeys,
  type FiveElementsFormat,
  type GenderName,
  genderKeys,
  type HeavenlyStemName,
  heavenlyStemKeys,
} from './names';
import { fixIndex } from './palaces';
import { ziweiTimeIndex } from './pillars';

/** The input of all rules of a chart. */
export interface BirthFacts {
  readonly config: ZiweiEngineConfig;
  readonly gender: GenderName;
  readonly lunar: AlmanacLunarDate;
  /** The number of the year of birth, and its pillar. */
  readonly yearNumber: number;
  readonly year: Ganzhi;
  /** The year pillar for the lesser stars and the spirits, whose year may begin on another day. */
  readonly starYear: Ganzhi;
  /** 0 for 正月. */
  readonly month: number;
  /**
   * The lunar day from 1. The evening half of 子 can belong to the next one, which may be past the
   * end of the month.
   */
  readonly day: number;
  /** 0 for 子. */
  readonly hour: number;
  /** The indexes of 命宫 and 身宫. */
  readonly soul: number;
  readonly body: number;
}

const ELEMENT_CLASSES: Readonly<Record<string, FiveElementsFormat>> = {
  水: 'water2nd',
  木: 'wood3rd',
  金: 'metal4th',
  土: 'earth5th',
  火: 'fire6th',
};

export function birthFactsOf(input: AstrolabeInput, config: ZiweiEngineConfig): BirthFacts {
  const { yearDivide, horoscopeDivide, dayDivide } = validateZiweiConfig(config);
  const birth = validateLocalDateTime(input.birth, 'birth');
  const lunar = AlmanacLunarDate.ofTime(birth);
  const countsToNextDay = birth.hour === 23 && dayDivide === 'forward';
  const month = lunarMonthIndexOf(lunar, countsToNextDay, config);
  const hour = ziweiTimeIndex(birth.hour) % 12;
  const yearNumber = yearNumberAt(birth, yearDivide, lunar);
  return {
    config,
    gender: validateOneOf(input.gender, genderKeys, 'gender'),
    lunar,
    yearNumber,
    year: Ganzhi.ofYearNumber(yearNumber),
    starYear: Ganzhi.ofYearNumber(yearNumberAt(birth, horoscopeDivide, lunar)),
    month,
    day: lunar.day + (countsToNextDay ? 1 : 0),
    hour,
    soul: fixIndex(month - hour),
    body: fixIndex(month + hour),
  };
}

/** The year at a time, by the rule for its beginning. */
export const yearNumberAt = (
  time: LocalDateTime,
  divide: DivideType,
  lunar = AlmanacLunarDate.ofTime(time),
) => (divide === 'normal' ? lunar.year : pillarYearAt(time));

function lunarMonthIndexOf(
  lunar: AlmanacLunarDate,
  countsToNextDay: boolean,
  { leapMonthMode }: ZiweiEngineConfig,
) {
  const isInSecondHalf = lunar.day > 15 && !countsToNextDay;
  const countsAsNext = leapMonthMode === 'next' || (leapMonthMode === 'split' && isInSecondHalf);
  return fixIndex(Math.abs(lunar.month) - 1 + (lunar.isLeapMonth && countsAsNext ? 1 : 0));
}

/** The year determines the stem of 寅, and the others follow. */
export const palacePillar = (year: Ganzhi, index: number) =>
  Ganzhi.of(12 * year.stem.index + 2 + fixIndex(index));

export const stemKeyOf = ({ stem }: Ganzhi): HeavenlyStemName => heavenlyStemKeys[stem.index];
export const branchKeyOf = ({ branch }: Ganzhi): EarthlyBranchName =>
  earthlyBranchKeys[branch.index];

/** 五行局, by the 纳音 of 命宫. */
export const fiveElementsClassOf = ({ year, soul }: BirthFacts) =>
  ELEMENT_CLASSES[palacePillar(year, soul).nayin.slice(-1)];

/** The age at which the first decade begins. It also determines the palace of 紫微. */
export const fiveElementsNumberOf = (facts: BirthFacts) =>
  Object.values(ELEMENT_CLASSES).indexOf(fiveElementsClassOf(facts)) + 2;
