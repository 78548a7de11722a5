import type { ChartSystem, MansionPalaceDegree } from './chart_system';
import type { DignityTables } from './dignities';
import type { BodyPalaceInfo, LifePalaceInfo } from './life_body';
import type { ChartLimits } from './limits';
import type { LiurenPanel } from './liuren_panel';
import type { LuckPeriods } from './luck_periods';
import type { MountainArrival } from './mountains';
import type { PatternResult } from './patterns';
import type { PlacedBody } from './placement';
import type { QimenPanel } from './qimen_panel';
import type { QizhengSettings } from './settings';
import type { MomentSky } from './sky';
import type { TopStarResult } from './top_stars';

/** A body, or a point that is shown like one, among the mansions and palaces. */
export interface ChartBody extends PlacedBody, MansionPalaceDegree {}

/** A moment as it stands in a chart. */
export interface ChartMoment extends MomentSky {
  /** 日 月 水 金 火 木 土 计 罗 孛 炁, then the points that are switched on. */
  readonly bodies: readonly ChartBody[];
  /** 化曜 of the eleven. */
  readonly labels: readonly (readonly string[])[];
}

/** The rings of spirits: of the birth, of the second moment and of the heaven plate. */
export type SpiritRing = '本命' | '流年' | '天盘';

/** All that a 七政四余 chart shows. */
export interface QizhengChart {
  readonly settings: QizhengSettings;
  readonly birth: ChartMoment;
  /** The moment that the birth is compared with; the birth itself where there is none. */
  readonly second: ChartMoment;
  /** Degrees by which the sky of the second moment is taken back. */
  readonly shift: number;
  readonly system: ChartSystem;
  readonly life: LifePalaceInfo;
  readonly body: BodyPalaceInfo;
  readonly luck: LuckPeriods;
  readonly limits: ChartLimits;
  /** 神煞 in the palace of each branch, from 子 on. */
  readonly shensha: Readonly<Record<SpiritRing, readonly (readonly string[])[]>>;
  readonly dignities: DignityTables;
  readonly patterns: PatternResult;
  readonly topStars: TopStarResult;
  readonly mountains: MountainArrival;
  /** The plates that 壬遁七政 adds. */
  readonly liuren?: LiurenPanel;
  readonly qimen?: QimenPanel;
}
