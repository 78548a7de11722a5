/** An object as it was read from JSON: what its fields hold is not yet known. */
export type JsonObject = Record<string, unknown>;

/** Something that was read isn't built as agreed. */
export class FormatError extends Error {}

export const isObject = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export function requireObject(value: unknown): JsonObject {
  if (isObject(value)) return value;
  throw new FormatError('Unexpected format');
}

/** The first of several keys whose value a reader can use. */
export function firstOf<T>(json: JsonObject, keys: string[], read: (value: unknown) => T | undefined): T | undefined {
  for (const key of keys) {
    const value = json[key] ?? undefined;
    const result = value === undefined ? undefined : read(value);
    if (result !== undefined) return result;
  }
  return undefined;
}
