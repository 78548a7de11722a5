/** Strings from this size on stay in the file: images are larger, names smaller. */
const LONG_TEXT_BYTES = 10_000;
const CHUNK_BYTES = 4_000_000;
const [QUOTE, BACKSLASH] = codesOf('"\\');
const OPENING = codesOf('{[');
const CLOSING = codesOf('}]');

/** Position of a string that was left in the file, including its quotation marks. */
type TextRange = [start: number, end: number];

/**
 * Parses a JSON file that is too large for a phone's memory, such as `{"files": {"one": "an image",
 * "two": "another"}}`. Long strings at this depth stay in the file, and `readLargeJsonString` reads
 * them one by one.
 */
export async function readLargeJson(file: Blob): Promise<unknown> {
  const parts: BlobPart[] = [];
  let depth = 0;
  let partStart = 0;
  let textStart: number | undefined;
  let isEscaped = false;
  for (let chunkStart = 0; chunkStart < file.size; chunkStart += CHUNK_BYTES) {
    const chunk = new Uint8Array(
      await file.slice(chunkStart, chunkStart + CHUNK_BYTES).arrayBuffer(),
    );
    for (let i = 0; i < chunk.length; i++) {
      const code = chunk[i];
      if (textStart === undefined) {
        if (code === QUOTE) textStart = chunkStart + i;
        else if (OPENING.includes(code)) depth++;
        else if (CLOSING.includes(code)) depth--;
      } else if (isEscaped) isEscaped = false;
      else if (code === BACKSLASH) isEscaped = true;
      else if (code === QUOTE) {
        const text: TextRange = [textStart, chunkStart + i + 1];
        textStart = undefined;
        if (depth !== 2 || text[1] - text[0] < LONG_TEXT_BYTES) continue;
        parts.push(file.slice(partStart, text[0]), JSON.stringify(text));
        partStart = text[1];
      }
    }
  }
  return JSON.parse(await new Blob([...parts, file.slice(partStart)]).text());
}

/** Returns a string from the result of `readLargeJson`, wherever it is. */
export async function readLargeJsonString(file: Blob, value: unknown): Promise<string> {
  if (!Array.isArray(value)) return String(value);
  const [start, end] = value as TextRange;
  return String(JSON.parse(await file.slice(start, end).text()));
}

function codesOf(characters: string) {
  return Array.from(characters, (character) => character.charCodeAt(0));
}
