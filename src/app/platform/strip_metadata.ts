const JPEG_START = 0xffd8;
const JPEG_END = 0xffd9;
const COMMENT = 0xfffe;
const JFIF = 0xffe0; // also used for thumbnails, and by old cameras for metadata
const COLOR_PROFILE = 0xffe2; // also used for a list of further images
const COLOR_TRANSFORM = 0xffee;
const ORIENTATION_TAG = 0x0112;
const JFIF_LENGTH_WITHOUT_THUMBNAIL = 16;

/**
 * Removes what a camera has added to a JPEG: metadata, such as the location, and the video with
 * sound that many phones append to a photo. Only the orientation is preserved.
 */
export async function stripMetadata(file: Blob): Promise<Blob> {
  const bytes = new DataView(await file.arrayBuffer());
  if (bytes.byteLength < 4 || bytes.getUint16(0) !== JPEG_START) return file;
  const parts: BlobPart[] = [];
  let orientation: number | undefined; // browsers use the first one
  let partStart = 2;
  let offset = 2;
  while (offset + 4 <= bytes.byteLength && bytes.getUint16(offset) !== JPEG_END) {
    if (!isSegment(bytes.getUint16(offset))) {
      offset++;
      continue;
    }
    const end = Math.min(offset + 2 + bytes.getUint16(offset + 2), bytes.byteLength);
    if (isMetadata(bytes, offset)) {
      orientation ??= readOrientation(new DataView(bytes.buffer, offset, end - offset));
      parts.push(file.slice(partStart, offset));
      partStart = end;
    }
    offset = end;
  }
  const isComplete = offset + 4 <= bytes.byteLength;
  parts.push(file.slice(partStart, isComplete ? offset + 2 : undefined));
  return new Blob([file.slice(0, 2), exifWithOrientation(orientation ?? 1), ...parts], {
    type: file.type,
  });
}

/**
 * Whether two bytes begin a segment, which continues with its length. Others are compressed data,
 * which can contain restart markers, or padding.
 */
const isSegment = (marker: number) =>
  marker > 0xff00 && marker !== 0xffff && !(marker >= 0xffd0 && marker <= 0xffd7);

/** Whether a segment has no effect on the colors. */
function isMetadata(bytes: DataView, offset: number): boolean {
  const marker = bytes.getUint16(offset);
  if (marker === COLOR_PROFILE) {
    return offset + 8 > bytes.byteLength || bytes.getUint32(offset + 4) !== 0x4943435f; // "ICC_"
  }
  if (marker === JFIF) return bytes.getUint16(offset + 2) > JFIF_LENGTH_WITHOUT_THUMBNAIL;
  const isApplicationData = marker >= 0xffe0 && marker <= 0xffef;
  return marker === COMMENT || (isApplicationData && marker !== COLOR_TRANSFORM);
}

/** Returns the EXIF orientation, a number from 1 to 8. */
function readOrientation(segment: DataView): number | undefined {
  const start = 10; // after the marker, the length and "Exif"
  if (segment.byteLength < start + 8 || segment.getUint32(4) !== 0x45786966) return undefined;
  const isLittleEndian = segment.getUint16(start) === 0x4949;
  const directory = start + segment.getUint32(start + 4, isLittleEndian);
  const length =
    directory + 2 <= segment.byteLength ? 12 * segment.getUint16(directory, isLittleEndian) : 0;
  for (
    let entry = directory + 2;
    entry + 12 <= Math.min(directory + 2 + length, segment.byteLength);
    entry += 12
  ) {
    if (segment.getUint16(entry, isLittleEndian) === ORIENTATION_TAG) {
      return segment.getUint16(entry + 8, isLittleEndian);
    }
  }
  return undefined;
}

function exifWithOrientation(orientation: number) {
  const directory = [0, 1, 0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0];
  const content = [0x45, 0x78, 0x69, 0x66, 0, 0, 0x4d, 0x4d, 0, 42, 0, 0, 0, 8, ...directory];
  return new Uint8Array([0xff, 0xe1, 0, content.length + 2, ...content]);
}
