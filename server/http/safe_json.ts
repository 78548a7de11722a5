const MAX_VALUES = 200_000;
const MAX_CONTAINERS = 50_000;
const MAX_DEPTH = 100;

/**
 * Objects share a shape up to their first differing key. Parsing the first object of a shape takes
 * far longer.
 */
const MAX_SHAPES = 3000;

/**
 * Numeric strings. Node.js versions before March 2026 take seconds to tell tens of thousands of
 * them apart.
 */
const MAX_NUMERIC_STRINGS = 4000;
const NUMBER = /^"(\d|\\u003\d){1,10}$/;

const QUOTE = 0x22;
const BACKSLASH = 0x5c;
const COLON = 0x3a;
const COMMA = 0x2c;
const WHITESPACE = [0x20, 0x0a, 0x0d, 0x09];
const OPENING = [0x5b, 0x7b]; // [ {
const CLOSING = [0x5d, 0x7d];

/**
 * Parses JSON. Returns undefined if it is invalid, or built to be slow to parse: it would block
 * other requests.
 */
export const parseUntrustedJson = (json: string) =>
  isCheapToParse(json) ? parseJson(json) : undefined;

/** Parses JSON that is known to be simple. Returns undefined if it is invalid. */
export function parseJson(json: string): unknown {
  try {
    const value = JSON.parse(json);
    // Only valid JSON is stripped: the rest of an invalid one could form another null character.
    return json.includes('\\u0000') ? JSON.parse(stripNullCharacters(json)) : value;
  } catch {
    return undefined;
  }
}

/** Whether a text can be parsed quickly. */
export function isCheapToParse(json: string, maxValues = MAX_VALUES): boolean {
  let values = 0;
  let containers = 0;
  let shape = 0;
  const outerShapes: number[] = [];
  const shapes = new Map<string, number>(); // by the shape before the last key, and that key
  const numbers = new Set<string>();
  for (let i = 0; i < json.length; i++) {
    const code = json.charCodeAt(i);
    if (code === QUOTE) {
      const start = i;
      for (i++; i < json.length && json.charCodeAt(i) !== QUOTE; i++) {
        if (json.charCodeAt(i) === BACKSLASH) i++;
      }
      const text = json.slice(start, i);
      if (NUMBER.test(text) && numbers.add(text).size > MAX_NUMERIC_STRINGS) return false;
      if (!isKey(json, i + 1)) continue;
      const shapeKey = shape + text;
      shape = shapes.get(shapeKey) ?? shapes.size + 1;
      if (shape >= MAX_SHAPES) return false;
      shapes.set(shapeKey, shape);
    } else if (OPENING.includes(code)) {
      if (++containers > MAX_CONTAINERS || outerShapes.push(shape) > MAX_DEPTH) return false;
      shape = 0;
    } else if (CLOSING.includes(code)) shape = outerShapes.pop() ?? 0;
    else if (code === COMMA && ++values > maxValues) return false;
  }
  return true;
}

function isKey(json: string, index: number): boolean {
  while (WHITESPACE.includes(json.charCodeAt(index))) index++;
  return json.charCodeAt(index) === COLON;
}

/**
 * Removes null characters, which PostgreSQL can't store and no text needs. Backslash pairs before
 * them belong to it.
 */
const stripNullCharacters = (json: string) => json.replace(/(?<!\\)((?:\\\\)*)\\u0000/g, '$1');
