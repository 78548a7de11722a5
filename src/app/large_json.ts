/** In bytes: pictures are longer, names and numbers shorter. */
const LONG_TEXT = 10_000;
/** How many bytes of the file are looked at together. */
const PIECE = 4_000_000;
const [QUOTE, BACKSLASH] = codesOf('"\\');
const [OPENING, CLOSING] = [codesOf('{['), codesOf('}]')];

/** A text that was left in its file: where its first quotation mark stands, and where its last one ends. */
type TextInFile = [start: number, end: number];

/**
 * Reads a JSON file for which a phone has no memory, such as `{"files": {"one": "a picture", "two": "another"}}`. Long
 * texts at this depth stay in the file, and `textIn` reads them one by one.
 */
export async function readLargeJson(file: Blob): Promise<unknown> {
  const parts: BlobPart[] = [];
  let [depth, partStart] = [0, 0];
  let textStart: number | undefined;
  let isEscaped = false;
  for (let pieceStart = 0; pieceStart < file.size; pieceStart += PIECE) {
    const piece = new Uint8Array(await file.slice(pieceStart, pieceStart + PIECE).arrayBuffer());
    for (let i = 0; i < piece.length; i++) {
      const code = piece[i];
      if (textStart === undefined) {
        if (code === QUOTE) textStart = pieceStart + i;
        else if (OPENING.includes(code)) depth++;
        else if (CLOSING.includes(code)) depth--;
      } else if (isEscaped) isEscaped = false;
      else if (code === BACKSLASH) isEscaped = true;
      else if (code === QUOTE) {
        const text: TextInFile = [textStart, pieceStart + i + 1];
        textStart = undefined;
        if (depth !== 2 || text[1] - text[0] < LONG_TEXT) continue;
        parts.push(file.slice(partStart, text[0]), JSON.stringify(text));
        partStart = text[1];
      }
    }
  }
  return JSON.parse(await new Blob([...parts, file.slice(partStart)]).text());
}

/** A text from what `readLargeJson` has read, wherever it is. */
export async function textIn(file: Blob, value: unknown): Promise<string> {
  return String(Array.isArray(value) ? JSON.parse(await file.slice(...(value as TextInFile)).text()) : value);
}

function codesOf(characters: string) {
  return Array.from(characters, (one) => one.charCodeAt(0));
}
