import { firstOf, isObject, type JsonObject } from '../../app/json';

// What servers send, each in its own way: undefined stands for what isn't there, or isn't of the kind.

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

/** The list that stands under the first of several keys; empty when none holds anything. */
export function listAt(json: JsonObject, ...keys: string[]): JsonObject[] {
  const list = firstOf(json, keys, (value) => value) ?? [];
  if (Array.isArray(list) && list.every(isObject)) return list;
  throw new TypeError('返回数据格式错误');
}
