import { findField, isObject, type JsonObject } from './json';

// Parsers for the various formats that servers send. They return undefined for missing or invalid
// values.

export const textOf = (value: unknown): string | undefined =>
  typeof value === 'object' || value === undefined ? undefined : String(value);

export function integerOf(value: unknown): number | undefined {
  if (typeof value === 'string') return /^\s*[+-]?\d+\s*$/.test(value) ? Number(value) : undefined;
  return Number.isInteger(value) ? (value as number) : undefined;
}

export function booleanOf(value: unknown): boolean | undefined {
  if (typeof value === 'boolean') return value;
  if (typeof value === 'number') return value !== 0;
  const word = String(value).trim().toLowerCase();
  if (word === 'true' || word === '1') return true;
  return word === 'false' || word === '0' ? false : undefined;
}

/** Returns the list at the first of several keys that has a value, or an empty list. */
export function listAt(json: JsonObject, ...keys: string[]): JsonObject[] {
  const list = findField(json, keys, (value) => value) ?? [];
  if (Array.isArray(list) && list.every(isObject)) return list;
  throw new TypeError('返回数据格式错误');
}
