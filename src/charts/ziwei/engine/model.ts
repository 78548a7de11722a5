import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import type { ZiweiEngineConfig } from './config';
import type {
  BrightnessEnum,
  EarthlyBranchName,
  FiveElementsFormat,
  GenderName,
  HeavenlyStemName,
  Mutagen,
  PalaceName,
  StarName,
} from './names';

export interface AstrolabeInput {
  /** The time of birth: clock time, or solar time in a chart that is based on it. */
  readonly birth: LocalDateTime;
  readonly gender: GenderName;
}

// Charts are plain data with the keys of `names.ts`; `translateKey` returns their texts.

export type StarType =
  'major' | 'soft' | 'tough' | 'luCun' | 'tianMa' | 'flower' | 'helper' | 'adjective';
export type PeriodScope = 'decadal' | 'yearly' | 'monthly' | 'daily' | 'hourly';
export type Scope = 'origin' | PeriodScope;

export interface Star {
  readonly name: StarName;
  readonly type: StarType;
  readonly scope: Scope;
  readonly brightness: BrightnessEnum | null;
  readonly mutagen: Mutagen | null;
}

/** The stars of each palace, 寅 first. */
export type StarsByPalace = readonly (readonly Star[])[];

export interface Decadal {
  /** The first and the last nominal age. */
  readonly range: readonly [number, number];
  readonly heavenlyStem: HeavenlyStemName;
  readonly earthlyBranch: EarthlyBranchName;
}

export type StemBranchTexts = readonly [stem: string, branch: string];

export interface ChineseDate {
  readonly yearly: StemBranchTexts;
  readonly monthly: StemBranchTexts;
  readonly daily: StemBranchTexts;
  readonly hourly: StemBranchTexts;
}

export interface Palace {
  /** 0 for 寅 to 11 for 丑. */
  readonly index: number;
  readonly name: PalaceName;
  readonly isBodyPalace: boolean;
  /** 来因宫 has the stem of the year of birth. */
  readonly isOriginalPalace: boolean;
  readonly heavenlyStem: HeavenlyStemName;
  readonly earthlyBranch: EarthlyBranchName;
  /** Stars of the first, the second and the third rank. */
  readonly majorStars: readonly Star[];
  readonly minorStars: readonly Star[];
  readonly adjectiveStars: readonly Star[];
  /** The palace's names in four cycles of twelve: stages of life, and spirits. */
  readonly changsheng12: StarName;
  readonly boshi12: StarName;
  readonly jiangqian12: StarName;
  readonly suiqian12: StarName;
  readonly decadal: Decadal;
  /** The nominal ages whose 小限 is this palace. */
  readonly ages: readonly number[];
  /** The nominal ages in whose years the branch of the palace rules. */
  readonly yearlies: readonly number[];
}

export interface Astrolabe {
  /** The options that the chart was cast with, which also apply to everything derived from it. */
  readonly config: ZiweiEngineConfig;
  readonly gender: string;
  /** The year in which the nominal age is 1. */
  readonly birthYear: number;
  /** 2024-02-10 */
  readonly solarDate: string;
  /** 二〇二四年正月初一 */
  readonly lunarDate: string;
  /** 甲辰 丙寅 甲辰 庚午 */
  readonly chineseDate: string;
  readonly rawDates: ChineseDate;
  /** 午时 */
  readonly time: string;
  /** 11:00~13:00 */
  readonly timeRange: string;
  readonly sign: string;
  readonly zodiac: string;
  readonly earthlyBranchOfSoulPalace: EarthlyBranchName;
  /**
   * The index of 命宫 at birth, even if another palace replaces it. The months of every year are
   * counted from it.
   */
  readonly natalSoulPalace: number;
  readonly earthlyBranchOfBodyPalace: EarthlyBranchName;
  /** 命主 and 身主. */
  readonly soul: StarName;
  readonly body: StarName;
  readonly fiveElementsClass: FiveElementsFormat;
  /** Twelve, 寅 first. */
  readonly palaces: readonly Palace[];
}
