import type { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { LuckStart } from '../../calendar_core/core/luck';
import type { FourPillars } from '../../calendar_core/core/pillars';
import { trueSolarTime } from '../../calendar_core/core/true_solar_time';
import { type ChartOwner, longitudeForSolarTime } from '../forms/chart_owner';
import {
  astrolabeFromBodyPalace,
  astrolabeFromSpiritPalace,
  buildAstrolabe,
} from './engine/astrolabe';
import type { ZiweiEngineConfig } from './engine/config';
import type { Astrolabe } from './engine/model';
import { pillarsOf } from './engine/pillars';

/**
 * A birth has three charts: 天 starts at the life palace (命宫), 地 at the body palace and 人 at
 * the palace 福德.
 */
const BUILDERS = [buildAstrolabe, astrolabeFromBodyPalace, astrolabeFromSpiritPalace];

/** A chart and the data shown with it. */
interface ZiweiCast {
  chart: Astrolabe;
  /** The clock time, and the solar time if the chart is based on it. */
  time: LocalDateTime;
  solarTime?: LocalDateTime;
  pillars: FourPillars;
  luck: LuckStart;
}

interface CastOptions {
  /** The time of birth by default. */
  time?: LocalDateTime;
  /** The index of the chart in `BUILDERS`. */
  variant?: number;
}

export function castZiwei(
  owner: ChartOwner,
  config: ZiweiEngineConfig,
  { time = owner.birthTime, variant = 0 }: CastOptions = {},
): ZiweiCast {
  const longitude = longitudeForSolarTime(owner);
  const birth = longitude === undefined ? time : trueSolarTime(time, longitude);
  const gender = owner.gender === '男' ? 'male' : 'female';
  const input = { birth, gender } as const;
  const pillars = pillarsOf(input, config);
  return {
    chart: BUILDERS[variant](input, config),
    time: birth.clockTime,
    solarTime: longitude !== undefined || time.isSolarTime ? birth : undefined,
    pillars,
    luck: LuckStart.of(time, owner.gender, pillars),
  };
}
