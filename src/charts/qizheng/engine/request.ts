import type { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { validateLocalDateTime } from '../../casting/validation';
import { type QizhengSettings, sanitizeSettings } from './settings';

export interface QizhengChartRequest {
  /** 女 for a woman. */
  readonly gender: string;
  /** Clock times in China. */
  readonly birthMoment: LocalDateTime;
  /** The moment that the chart is compared with (流年). */
  readonly secondMoment: LocalDateTime;
  /** Whether the pillars follow true solar time instead of the clock. */
  readonly useTrueSolarTime: boolean;
  /** Degrees, north and east positive. */
  readonly latitude: number;
  readonly longitude: number;
  readonly settings: QizhengSettings;
}

/**
 * Validates a request. Throws an error that names the value if one is missing or out of range.
 * Unknown settings are replaced with their defaults, and a second moment before the birth counts as
 * the birth.
 */
export function validateRequest(request: QizhengChartRequest): QizhengChartRequest {
  const { gender, birthMoment, secondMoment, latitude, longitude, settings } = request;
  if (typeof gender !== 'string') throw new RangeError('missing gender');
  validateLocalDateTime(birthMoment, 'birthMoment');
  validateLocalDateTime(secondMoment, 'secondMoment');
  validateDegrees(latitude, 90, 'latitude');
  validateDegrees(longitude, 180, 'longitude');
  return {
    ...request,
    secondMoment: secondMoment.isBefore(birthMoment) ? birthMoment : secondMoment,
    settings: sanitizeSettings(settings),
  };
}

function validateDegrees(value: unknown, largest: number, name: string) {
  if (typeof value === 'number' && Math.abs(value) <= largest) return;
  throw new RangeError(`${name} is not a number from -${largest} to ${largest}: ${value}`);
}
