import type { ChartSystem } from './chart_system';
import type { DignityTables } from './dignities';
import type { BodyPalaceInfo, LifePalaceInfo } from './life_body';
import type { ChartLimits } from './limits';
import type { LiurenPanel } from './liuren_panel';
import type { LuckPeriods } from './luck_periods';
import type { MountainArrival } from './mountain_arrival';
import type { PatternResult } from './patterns';
import type { ChartBody } from './placement';
import type { QimenPanel } from './qimen_panel';
import type { QizhengSettings } from './settings';
import type { MomentSky } from './sky';
import type { TopStarResult } from './top_stars';

/** A moment with its bodies and labels. */
export interface ChartMoment extends MomentSky {
  /** 日 月 水 金 火 木 土 计 罗 孛 炁, then the enabled points. */
  readonly bodies: readonly ChartBody[];
  /** 化曜 of the eleven bodies. */
  readonly labels: readonly (readonly string[])[];
}

/** The rings of shensha: of the birth, of the second moment and of the heaven plate. */
export type ShenshaRingName = '本命' | '流年' | '天盘';

/**
 * The data of a 七政四余 chart. The method interprets a life by eleven bodies: 日 月 水 金 火 木
 * 土, which are visible to the eye, and the computed points 计 罗 孛 炁. Terms of this method:
 *
 * - mansion: 宿, one of 28 unequal parts of the sky. 壁 comes first in all lists, and each has one
 *   of the seven as its lord.
 * - palace: 宫, one of twelve parts. It has a branch, 戌 first, and an area of life, counted from
 *   the palace of life, such as 财帛, money.
 * - life and body: 命 and 身, two points that are derived from sun and moon by the hour of birth.
 * - second moment: 流年, a later time whose sky is compared with that of the birth.
 * - limit: 限, the years of a life that a palace rules, or the palace that currently rules.
 * - label: 化曜, a role that a body has in this chart, such as 官星, office.
 * - heaven plate: 天盘, a second copy of the sky, turned until the sun is over the hour of birth.
 */
export interface QizhengChart {
  readonly settings: QizhengSettings;
  readonly birth: ChartMoment;
  /** The moment that the birth is compared with; the birth itself if there is none. */
  readonly second: ChartMoment;
  /** Degrees that are subtracted from the sky of the second moment. */
  readonly shift: number;
  readonly system: ChartSystem;
  readonly life: LifePalaceInfo;
  readonly body: BodyPalaceInfo;
  readonly luck: LuckPeriods;
  readonly limits: ChartLimits;
  /** 神煞 in the palace of each branch, from 子 on. */
  readonly shensha: Readonly<Record<ShenshaRingName, readonly (readonly string[])[]>>;
  readonly dignities: DignityTables;
  readonly patterns: PatternResult;
  readonly topStars: TopStarResult;
  readonly mountains: MountainArrival;
  /** The plates that 壬遁七政 adds. */
  readonly liuren?: LiurenPanel;
  readonly qimen?: QimenPanel;
}
