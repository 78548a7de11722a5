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

/** Returns the value of the first key that `read` accepts. */
export function firstOf<T>(json: JsonObject, keys: string[], read: (value: unknown) => T | undefined): T | undefined {
  for (const key of keys) {
    const value = json[key] ?? undefined;
    const result = value === undefined ? undefined : read(value);
    if (result !== undefined) return result;
  }
  return undefined;
}
