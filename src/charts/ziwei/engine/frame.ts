import type { AlmanacLunarDate } from '../../../calendar_core/almanac/lunar_date';
import type { SolarDate } from '../../../calendar_core/core/civil';
import { Ganzhi } from '../../../calendar_core/core/cycle';
import { needOneOf } from '../../common/rules/request_checks';
import { defaultZiweiConfig, needZiweiConfig, type ZiweiEngineConfig } from './config';
import {
  type EarthlyBranchName,
  earthlyBranchNames,
  type FiveElementsFormat,
  type GenderName,
  genderNames,
  type HeavenlyStemName,
  heavenlyStemNames,
} from './names';
import { fixIndex } from './palaces';
import { almanacDateOf, LATE_ZI, yearPillarOf } from './pillars';

export interface AstrolabeInput {
  readonly date: SolarDate;
  /** The two-hour period, 0 to 12; `ziweiTimeIndex` gives that of an hour. */
  readonly timeIndex: number;
  readonly gender: GenderName;
  /** From its 16th day on a leap month counts as the next month; true when left out. */
  readonly fixLeap?: boolean;
}

/** What all rules of a chart read. */
export interface ChartFrame {
  readonly config: ZiweiEngineConfig;
  readonly gender: GenderName;
  readonly lunar: AlmanacLunarDate;
  /** The year of birth; `starYear` is that of the lesser stars and spirits, which have an option of their own. */
  readonly year: Ganzhi;
  readonly starYear: Ganzhi;
  /** 0 for 正月. */
  readonly month: number;
  /** The lunar day from 1 on; the evening half of 子 counts to the next one, which may be past the end of the month. */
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

export function frameOf(input: AstrolabeInput, config: ZiweiEngineConfig = defaultZiweiConfig): ChartFrame {
  const { yearDivide, horoscopeDivide, dayDivide } = needZiweiConfig(config);
  const countsToOwnDay = dayDivide === 'current' && input.timeIndex === LATE_ZI;
  const timeIndex = countsToOwnDay ? 0 : input.timeIndex;
  const lunar = almanacDateOf(input.date, timeIndex);
  const month = lunarMonthIndexOf(lunar, timeIndex, input.fixLeap ?? true, config);
  const hour = timeIndex % 12;
  return {
    config,
    gender: needOneOf(input.gender, genderNames, 'gender'),
    lunar,
    year: yearPillarOf(lunar, yearDivide),
    starYear: yearPillarOf(lunar, horoscopeDivide),
    month,
    day: lunar.day + (timeIndex === LATE_ZI ? 1 : 0),
    hour,
    soul: fixIndex(month - hour),
    body: fixIndex(month + hour),
  };
}

function lunarMonthIndexOf(lunar: AlmanacLunarDate, timeIndex: number, fixLeap: boolean, config: ZiweiEngineConfig) {
  const countsAsNext = fixLeap ? lunar.day > 15 && timeIndex !== LATE_ZI : config.leapMonthMode === 'next';
  return fixIndex(Math.abs(lunar.month) - 1 + (lunar.isLeapMonth && countsAsNext ? 1 : 0));
}

/** Stem and branch of a palace: the year gives 寅 its stem, the others follow. */
export const palacePillar = (year: Ganzhi, index: number) => Ganzhi.of(12 * year.stem.index + 2 + fixIndex(index));

export const stemKeyOf = ({ stem }: Ganzhi): HeavenlyStemName => heavenlyStemNames[stem.index];
export const branchKeyOf = ({ branch }: Ganzhi): EarthlyBranchName => earthlyBranchNames[branch.index];

/** 五行局, by the 纳音 of 命宫. */
export const fiveElementsClassOf = ({ year, soul }: ChartFrame) =>
  ELEMENT_CLASSES[palacePillar(year, soul).nayin.slice(-1)];

/** The age at which the first decade begins; it also spaces the days of 紫微. */
export const fiveElementsNumberOf = (frame: ChartFrame) =>
  Object.values(ELEMENT_CLASSES).indexOf(fiveElementsClassOf(frame)) + 2;
