/** An object parsed from JSON whose fields haven't been validated yet. */
export type JsonObject = Record<string, unknown>;

/** Thrown when data doesn't have the expected format. */
export class FormatError extends Error {}

export const isObject = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export function requireObject(value: unknown): JsonObject {
  if (isObject(value)) return value;
  throw new FormatError('Unexpected format');
}

/** Far more levels of objects and lists than charts and documents have. */
const MAX_DEPTH = 50;

/**
 * Whether data is nested so deeply that some browsers can parse but not serialize it: what contains
 * it could no longer be saved.
 */
export const isTooDeep = (value: unknown, maxDepth = MAX_DEPTH): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (maxDepth === 0 || Object.values(value).some((part) => isTooDeep(part, maxDepth - 1)));

/** Returns the first field that `parse` accepts, for data whose keys vary. */
export function findField<T>(
  json: JsonObject,
  keys: string[],
  parse: (value: unknown) => T | undefined,
): T | undefined {
  for (const key of keys) {
    const value = json[key] ?? undefined;
    const result = value === undefined ? undefined : parse(value);
    if (result !== undefined) return result;
  }
  return undefined;
}
