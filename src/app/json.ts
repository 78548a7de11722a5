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
