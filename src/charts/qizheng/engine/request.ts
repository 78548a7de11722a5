import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { needMoment, needWholeNumber } from '../../common/rules/request_checks';
import { DEFAULT_QIZHENG_SETTINGS, LAST_CHOICES, type QizhengSettings } from './settings';

export interface QizhengChartRequest {
  /** 女 for a woman. */
  readonly gender: string;
  /** Clock times in China. */
  readonly birthMoment: LocalDateTime;
  /** The moment that the chart is compared with (流年). */
  readonly secondMoment: LocalDateTime;
  /** The pillars go by the sun of the place instead of the clock. */
  readonly useTrueSolarTime: boolean;
  /** Degrees, north and east positive. */
  readonly latitude: number;
  readonly longitude: number;
  readonly settings: QizhengSettings;
}

/** Fails with a message that names the value that is missing, unknown or out of range. */
export function checkRequest(request: QizhengChartRequest) {
  const { gender, birthMoment, secondMoment, latitude, longitude, settings } = request;
  if (typeof gender !== 'string') throw new RangeError('missing gender');
  needMoment(birthMoment, 'birthMoment');
  needMoment(secondMoment, 'secondMoment');
  needDegrees(latitude, 90, 'latitude');
  needDegrees(longitude, 180, 'longitude');
  if (!settings) throw new RangeError('missing settings');
  for (const [name, last] of Object.entries(LAST_CHOICES)) {
    needWholeNumber(settings[name as keyof QizhengSettings], 0, last, name);
  }
  for (const name of ['topStarOrb', 'facingMountainDegree', 'magneticDeclination'] as const) {
    needDegrees(settings[name], 360, name);
  }
  for (const name of ['starOffsets', 'customPalaceWidths', 'customMansionWidths'] as const) {
    const values = settings[name];
    const count = DEFAULT_QIZHENG_SETTINGS[name].length;
    if (values?.length !== count) throw new RangeError(`${name} has not ${count} values`);
    for (const value of values) needDegrees(value, 360, name);
  }
  for (const name of ['displayItems', 'natalShensha', 'yearShensha', 'heavenPlateShensha'] as const) {
    if (!settings[name]) throw new RangeError(`missing ${name}`);
  }
}

function needDegrees(value: unknown, largest: number, name: string) {
  if (typeof value === 'number' && Math.abs(value) <= largest) return;
  throw new RangeError(`${name} is not a number from -${largest} to ${largest}: ${value}`);
}
