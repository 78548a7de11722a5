import type {
  Ganzhi,
  Gender,
  HeavenlyStem,
  LifeStage,
  TenGod,
} from '../../../calendar_core/core/cycle';
import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import type { LuckStart } from '../../../calendar_core/core/luck';
import type { FourPillars, PillarRule } from '../../../calendar_core/core/pillars';
import type { SolarDate } from '../../../calendar_core/core/solar_date';
import type { SolarTerm } from '../../../calendar_core/core/solar_term';
import type { CommandingStem } from './commanding_stem';

export interface BaziRequest {
  /** The clock time of birth. */
  birth: LocalDateTime;
  gender: Gender;
  /**
   * The longitude of the place of birth, if the chart uses true solar time instead of clock time.
   */
  longitude?: number;
  rule: PillarRule;
}

export interface BaziChart {
  request: BaziRequest;
  /** The time that determines day and hour: clock time or true solar time. */
  time: LocalDateTime;
  pillars: FourPillars;
  luck: LuckStart;
  /** 人元司令: the hidden stem of the month's branch that rules on the day of birth. */
  commandingStem: CommandingStem;
}

/** The position of a pillar. Some shensha are limited to one position. */
export type PillarPlace = 'year' | 'month' | 'day' | 'hour' | 'other';

/** A pillar with everything that the chart shows about it. */
export interface PillarDetails {
  pillar: Ganzhi;
  /** 十神: the relation of its stem to the stem of the day, by element and polarity. */
  tenGod: TenGod;
  /** 藏干: the stems that its branch contains, the main one first. */
  hiddenStems: readonly { stem: HeavenlyStem; tenGod: TenGod }[];
  /** 星运: the strength of the day stem at its branch, as one of twelve stages of life. */
  lifeStage: LifeStage;
  /** 自坐: the same for its own stem. */
  ownStage: LifeStage;
  /** 空亡: 戌亥, the two branches that are missing from the ten pairs around it. */
  voidBranches: string;
  /** 纳音: an element with an image, such as 海中金, that two adjacent pairs share. */
  nayin: string;
  shensha: readonly string[];
}

/** A pillar of a luck period, as shown in the strips. */
export interface LuckRow {
  pillar: Ganzhi;
  stemGod: TenGod;
  branchGod: TenGod;
}

export interface DecadeRow extends LuckRow {
  startAge: number;
  startYear: number;
}

export interface YearRow extends LuckRow {
  year: number;
  /** Counts the year of birth as 1. */
  age: number;
  /** The 小运 of a year before the first decade. */
  smallLuck?: LuckRow;
}

export interface MonthRow extends LuckRow {
  /** The 节 that begins the month, and its day. */
  term: SolarTerm;
  date: SolarDate;
}

export interface DayRow extends LuckRow {
  lunarDay: string;
  date: SolarDate;
}
