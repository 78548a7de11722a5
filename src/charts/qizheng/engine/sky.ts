import { applyDaylightSaving } from '../../../calendar_core/core/daylight_saving';
import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import type { FourPillars } from '../../../calendar_core/core/pillars';
import { trueSolarTime } from '../../../calendar_core/core/true_solar_time';
import {
  type AzimuthLists,
  type BodyLongitudes,
  Ephemeris,
  EphemerisMoment,
} from '../../../calendar_core/ephemeris/ephemeris';
import type { MansionPlacement } from '../../../calendar_core/ephemeris/mansions';
import type { AscendantMidheaven } from '../../../calendar_core/ephemeris/places';
import type { RiseSetTexts } from '../../../calendar_core/ephemeris/rise_set';
import type { FivePlanetTable } from '../../../calendar_core/ephemeris/stations';
import {
  type ChartLunarDate,
  chartLunarDate,
  chartPillars,
  type SolarTermInfo,
  solarTermInfoAt,
} from '../../../calendar_core/ephemeris/term_info';
import type { QizhengChartRequest } from './request';
import { settingIndexOf } from './settings';

/** The sky of a moment by the clock, and its pillars by the clock or the sun. */
export interface MomentSky extends AscendantMidheaven {
  /** Clock time. */
  readonly moment: LocalDateTime;
  readonly ephemeris: Ephemeris;
  /** Clock time without daylight saving time, if the chart converts it. */
  readonly standardTime: LocalDateTime;
  /** The time that determines day and hour. */
  readonly pillarTime: LocalDateTime;
  readonly lunar: ChartLunarDate;
  readonly terms: SolarTermInfo;
  readonly pillars: FourPillars;
  /** Hours of `pillarTime` since midnight, to the minute: 8.25 at 08:15. */
  readonly hours: number;
  /** True solar time: 08:05 */
  readonly solarClock: string;
  readonly longitudes: BodyLongitudes;
  readonly motion: FivePlanetTable;
  readonly riseSet: RiseSetTexts;
  readonly mansions: MansionPlacement;
  readonly azimuths: AzimuthLists;
  /** Degrees since J2000. */
  readonly precession: number;
}

export function skyAt(request: QizhengChartRequest, moment: LocalDateTime): MomentSky {
  const { settings, latitude, longitude, useTrueSolarTime } = request;
  const ephemeris = new Ephemeris(
    {
      coordinateSystem: settingIndexOf('coordinateSystem', settings),
      chartSystem: settingIndexOf('chartSystem', settings),
      trueNodes: settingIndexOf('lunarNodeMethod', settings),
      trueApogee: settingIndexOf('lunarApsisMethod', settings),
      ziqiMode: settingIndexOf('ziqiMethod', settings),
    },
    EphemerisMoment.of(moment, settings.convertSummerTime, { latitude, longitude }),
  );
  const qiMethod = settingIndexOf('solarTermMethod', settings);
  const standardTime = applyDaylightSaving(moment, settings.convertSummerTime);
  const solarTime = trueSolarTime(standardTime, longitude);
  const pillarTime = useTrueSolarTime ? solarTime : standardTime;
  const longitudes = ephemeris.bodyLongitudes;
  return {
    moment,
    ephemeris,
    standardTime,
    pillarTime,
    lunar: chartLunarDate(pillarTime),
    terms: solarTermInfoAt(standardTime, qiMethod),
    pillars: chartPillars(pillarTime, { splitZiHour: settings.splitZiHour, qiMethod }),
    hours: pillarTime.hour + pillarTime.minute / 60,
    solarClock: solarTime.clockText,
    longitudes,
    motion: ephemeris.moment.fivePlanetTable(longitudes),
    ...ephemeris.ascendantMidheaven,
    riseSet: ephemeris.moment.riseSetTimes,
    mansions: ephemeris.mansionPlacement,
    azimuths: ephemeris.azimuths,
    precession: ephemeris.precession,
  };
}
