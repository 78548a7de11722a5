import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import type { Lines } from './rules/hexagrams';

// What the parameters of a stored hexagram may hold; a value of another kind counts as missing.

export const storedText = (value: unknown) => (typeof value === 'string' && value ? value : undefined);

export const storedTime = (value: unknown) => LocalDateTime.tryParse(String(value));

/** Six lines from the bottom up; everything but 1 is a yin line. */
export function storedLines(value: unknown): Lines | undefined {
  return Array.isArray(value) && value.length === 6 ? value.map((line) => (line === 1 ? 1 : 0)) : undefined;
}
