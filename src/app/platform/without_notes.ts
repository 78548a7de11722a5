const START = 0xffd8;
const EXIF = 0xffe1; // XMP uses it, too
const NOTES = [EXIF, 0xffed, 0xfffe];
const TURNED = 0x0112;

/** A JPEG without what the camera wrote beside the picture, such as the place; only how it is turned stays. */
export async function withoutNotes(file: Blob): Promise<Blob> {
  const bytes = new DataView(await file.arrayBuffer());
  if (bytes.byteLength < 4 || bytes.getUint16(0) !== START) return file;
  const kept: BlobPart[] = [];
  let turned = 1;
  let at = 2;
  // The parts before the picture itself each begin with their kind and their length.
  for (let end = at; isPartBeforePicture(bytes, at); at = end) {
    end = at + 2 + bytes.getUint16(at + 2);
    if (!NOTES.includes(bytes.getUint16(at))) kept.push(file.slice(at, end));
    else if (end <= bytes.byteLength) turned = turnedIn(new DataView(bytes.buffer, at, end - at)) ?? turned;
  }
  return new Blob([file.slice(0, 2), ...kept, exifOf(turned), file.slice(at)], { type: file.type });
}

function isPartBeforePicture(bytes: DataView, at: number) {
  const kind = at + 4 <= bytes.byteLength ? bytes.getUint16(at) : 0;
  return (kind >= 0xffe0 && kind <= 0xffef) || kind === 0xfffe;
}

/** The number from 1 to 8 by which a camera says how it was held. */
function turnedIn(part: DataView): number | undefined {
  const start = 10; // behind kind, length and the word Exif
  if (part.byteLength < start + 8 || part.getUint32(4) !== 0x45786966) return undefined;
  const isLittleEndian = part.getUint16(start) === 0x4949;
  const list = start + part.getUint32(start + 4, isLittleEndian);
  const length = list + 2 <= part.byteLength ? 12 * part.getUint16(list, isLittleEndian) : 0;
  for (let entry = list + 2; entry + 12 <= Math.min(list + 2 + length, part.byteLength); entry += 12) {
    if (part.getUint16(entry, isLittleEndian) === TURNED) return part.getUint16(entry + 8, isLittleEndian);
  }
  return undefined;
}

/** A part that says nothing else. */
function exifOf(turned: number) {
  const list = [0, 1, 0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, turned, 0, 0, 0, 0, 0, 0];
  const content = [0x45, 0x78, 0x69, 0x66, 0, 0, 0x4d, 0x4d, 0, 42, 0, 0, 0, 8, ...list];
  return new Uint8Array([0xff, 0xe1, 0, content.length + 2, ...content]);
}
