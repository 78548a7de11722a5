import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { CastingRefusal } from './casting_refusal';

/** Engines refuse a request with these: the message names the value that is missing, unknown or out of range. */
export function needMoment(value: unknown, name: string) {
  if (!(value instanceof LocalDateTime)) throw new RangeError(`${name} is not a moment: ${value}`);
  return value;
}

export function needOneOf<T>(value: T, choices: readonly T[], name: string) {
  if (!choices.includes(value)) throw new RangeError(`unknown ${name}: ${value}`);
  return value;
}

/** Checks what a user or an old record has chosen: the refusal is for the user to read. */
export function needChoice<T>(value: T, choices: readonly T[], label: string) {
  if (choices.includes(value)) return value;
  throw new CastingRefusal(`无法识别的${label}：${value || '未填'}`, 'error');
}

export function needWholeNumber(value: unknown, smallest: number, largest: number, name: string) {
  const number = value as number;
  if (Number.isInteger(number) && number >= smallest && number <= largest) return number;
  throw new RangeError(`${name} is not a whole number from ${smallest} to ${largest}: ${value}`);
}

export function needWholeNumbers(values: unknown, smallest: number, largest: number, name: string) {
  if (!Array.isArray(values)) throw new RangeError(`missing ${name}`);
  return values.map((value) => needWholeNumber(value, smallest, largest, name));
}
