const MAX_VALUES = 200_000;
const MAX_CONTAINERS = 50_000;
const MAX_DEPTH = 100;

/** Objects are of one kind up to where their names differ. The first of a kind takes far longer to read than the others. */
const MAX_SHAPES = 3000;

/** Texts that are short numbers. Node.js of before March 2026 takes seconds to tell tens of thousands of them apart. */
const MAX_NUMERIC_STRINGS = 4000;
const NUMBER = /^"(\d|\\u003\d){1,10}$/;

const [QUOTE, BACKSLASH, COLON, COMMA] = [0x22, 0x5c, 0x3a, 0x2c];
const WHITESPACE = [0x20, 0x0a, 0x0d, 0x09];
const OPENING = [0x5b, 0x7b]; // [ {
const CLOSING = [0x5d, 0x7d];

/** The value of a JSON text; undefined when it is none, or one that nobody wrote: reading it would keep others waiting. */
export const safeParseJson = (json: string) => (isCheapToParse(json) ? parseJson(json) : undefined);

/** For texts that are known to be simple. */
export function parseJson(json: string): unknown {
  try {
    return JSON.parse(json.includes('\\u0000') ? stripNullCharacters(json) : json);
  } catch {
    return undefined;
  }
}

/** Whether a text can be read in a moment. */
export function isCheapToParse(json: string, maxValues = MAX_VALUES): boolean {
  let [values, containers, kind] = [0, 0, 0];
  const outer: number[] = [];
  const shapes = new Map<string, number>(); // by what stands before the last name, and that name
  const numbers = new Set<string>();
  for (let i = 0; i < json.length; i++) {
    const code = json.charCodeAt(i);
    if (code === QUOTE) {
      const start = i;
      for (i++; i < json.length && json.charCodeAt(i) !== QUOTE; i++) if (json.charCodeAt(i) === BACKSLASH) i++;
      const text = json.slice(start, i);
      if (NUMBER.test(text) && numbers.add(text).size > MAX_NUMERIC_STRINGS) return false;
      if (!isKey(json, i + 1)) continue;
      const names = kind + text;
      kind = shapes.get(names) ?? shapes.size + 1;
      if (kind >= MAX_SHAPES) return false;
      shapes.set(names, kind);
    } else if (OPENING.includes(code)) {
      if (++containers > MAX_CONTAINERS || outer.push(kind) > MAX_DEPTH) return false;
      kind = 0;
    } else if (CLOSING.includes(code)) kind = outer.pop() ?? 0;
    else if (code === COMMA && ++values > maxValues) return false;
  }
  return true;
}

function isKey(json: string, index: number): boolean {
  while (WHITESPACE.includes(json.charCodeAt(index))) index++;
  return json.charCodeAt(index) === COLON;
}

/** PostgreSQL keeps no text with the character 0, which no text needs. Pairs of backslashes before it belong to the text. */
const stripNullCharacters = (json: string) => json.replace(/(?<!\\)((?:\\\\)*)\\u0000/g, '$1');
