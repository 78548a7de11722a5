import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { CastingError } from './casting_error';

/**
 * Validators for requests to engines. Their messages name the value that is missing, unknown or out
 * of range.
 */
export function validateLocalDateTime(value: unknown, name: string) {
  if (!(value instanceof LocalDateTime)) {
    throw new RangeError(`${name} is not a LocalDateTime: ${value}`);
  }
  return value;
}

export function validateOneOf<T>(value: T, choices: readonly T[], name: string) {
  if (!choices.includes(value)) throw new RangeError(`unknown ${name}: ${value}`);
  return value;
}

/** Validates what a user or an old record has chosen. The message is for the user. */
export function validateUserChoice<T>(value: T, choices: readonly T[], label: string) {
  if (choices.includes(value)) return value;
  throw new CastingError(`无法识别的${label}：${value || '未填'}`, 'error');
}

export function validateInteger(value: unknown, min: number, max: number, name: string) {
  const number = value as number;
  if (Number.isInteger(number) && number >= min && number <= max) return number;
  throw new RangeError(`${name} is not a whole number from ${min} to ${max}: ${value}`);
}

export function validateIntegers(values: unknown, min: number, max: number, name: string) {
  if (!Array.isArray(values)) throw new RangeError(`missing ${name}`);
  return values.map((value) => validateInteger(value, min, max, name));
}
