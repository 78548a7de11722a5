import type { ChartSystem, MansionPalaceDegree } from './chart_system';
import type { DignityTables } from './dignities';
import type { BodyPalaceInfo, LifePalaceInfo } from './life_body';
import type { ChartLimits } from './limits';
import type { LuckPeriods } from './luck_periods';
import type { MountainArrival } from './mountains';
import type { PatternResult } from './patterns';
import type { ChartBodyPlacement } from './placement';
import type { QizhengSettings } from './settings';
import type { MomentSky } from './sky';
import type { TopStarResult } from './top_stars';

/** All that the chart map is made from; `second` belongs to the second moment. */
export interface QizhengChartModel {
  readonly settings: QizhengSettings;
  readonly birth: MomentSky;
  readonly second: MomentSky;
  /** Degrees by which the sky of the second moment is taken back. */
  readonly shift: number;
  readonly placement: ChartBodyPlacement;
  readonly secondPlacement: ChartBodyPlacement;
  readonly system: ChartSystem;
  readonly places: readonly MansionPalaceDegree[];
  readonly secondPlaces: readonly MansionPalaceDegree[];
  readonly life: LifePalaceInfo;
  readonly body: BodyPalaceInfo;
  readonly luck: LuckPeriods;
  readonly limits: ChartLimits;
  readonly shensha: readonly (readonly string[])[];
  readonly dignities: DignityTables;
  readonly patterns: PatternResult;
  readonly topStars: TopStarResult;
  readonly mountains: MountainArrival;
}
