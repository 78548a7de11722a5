/** In bytes: pictures are longer, names and numbers shorter. */
const LONG_TEXT_BYTES = 10_000;
/** How many bytes of the file are looked at together. */
const CHUNK_BYTES = 4_000_000;
const [QUOTE, BACKSLASH] = codesOf('"\\');
const [OPENING, CLOSING] = [codesOf('{['), codesOf('}]')];

/** A text that was left in its file: where its first quotation mark stands, and where its last one ends. */
type TextRange = [start: number, end: number];

/**
 * Reads a JSON file for which a phone has no memory, such as `{"files": {"one": "a picture", "two": "another"}}`. Long
 * texts at this depth stay in the file, and `readLongText` reads them one by one.
 */
export async function readLargeJson(file: Blob): Promise<unknown> {
  const parts: BlobPart[] = [];
  let [depth, partStart] = [0, 0];
  let textStart: number | undefined;
  let isEscaped = false;
  for (let chunkStart = 0; chunkStart < file.size; chunkStart += CHUNK_BYTES) {
    const chunk = new Uint8Array(await file.slice(chunkStart, chunkStart + CHUNK_BYTES).arrayBuffer());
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

/** A text from what `readLargeJson` has read, wherever it is. */
export async function readLongText(file: Blob, value: unknown): Promise<string> {
  return String(Array.isArray(value) ? JSON.parse(await file.slice(...(value as TextRange)).text()) : value);
}

function codesOf(characters: string) {
  return Array.from(characters, (one) => one.charCodeAt(0));
}
