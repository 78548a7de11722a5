/** An object as it was read from JSON: what its fields hold is not yet known. */
export type JsonObject = Record<string, unknown>;

/** Something that was read isn't built as agreed. */
export class FormatError extends Error {}

export const isObject = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export function objectOf(value: unknown): JsonObject {
  if (isObject(value)) return value;
  throw new FormatError('Unexpected format');
}
