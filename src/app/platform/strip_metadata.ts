const JPEG_START = 0xffd8;
const JPEG_END = 0xffd9;
const EXIF = 0xffe1; // also used by XMP
const METADATA_MARKERS = [EXIF, 0xffed, 0xfffe];
const ORIENTATION_TAG = 0x0112;

/**
 * Removes what a camera has added to a JPEG: metadata, such as the location, and the video with
 * sound that many phones append to a photo. Only the orientation is preserved.
 */
export async function stripMetadata(file: Blob): Promise<Blob> {
  const bytes = new DataView(await file.arrayBuffer());
  if (bytes.byteLength < 4 || bytes.getUint16(0) !== JPEG_START) return file;
  const segments: BlobPart[] = [];
  let orientation = 1;
  let offset = 2;
  // Each segment before the image data begins with its marker and its length.
  for (let end = offset; isHeaderSegment(bytes, offset); offset = end) {
    end = offset + 2 + bytes.getUint16(offset + 2);
    if (!METADATA_MARKERS.includes(bytes.getUint16(offset))) {
      segments.push(file.slice(offset, end));
    } else if (end <= bytes.byteLength) {
      orientation =
        readOrientation(new DataView(bytes.buffer, offset, end - offset)) ?? orientation;
    }
  }
  const image = file.slice(offset, findEnd(bytes, offset));
  return new Blob([file.slice(0, 2), ...segments, exifWithOrientation(orientation), image], {
    type: file.type,
  });
}

/** Returns where the image ends that has segments and compressed data from an offset on. */
function findEnd(bytes: DataView, offset: number): number {
  while (offset + 4 <= bytes.byteLength) {
    const marker = bytes.getUint16(offset);
    if (marker === JPEG_END) return offset + 2;
    const isInData =
      marker <= 0xff00 || marker === 0xffff || (marker >= 0xffd0 && marker <= 0xffd7);
    offset += isInData ? 1 : 2 + bytes.getUint16(offset + 2);
  }
  return bytes.byteLength;
}

function isHeaderSegment(bytes: DataView, offset: number) {
  const kind = offset + 4 <= bytes.byteLength ? bytes.getUint16(offset) : 0;
  return (kind >= 0xffe0 && kind <= 0xffef) || kind === 0xfffe;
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
