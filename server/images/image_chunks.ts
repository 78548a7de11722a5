// An image can have hundreds of thousands of chunks, or a few text chunks that decompress to
// gigabytes. The image library (`images.ts`) reads all of them with the header. So chunks are
// counted first, and text chunks removed.

/** Counts the chunks of an image, or the frames of a GIF, up to `max + 1`. */
export function countChunks(image: Buffer, max: number): number {
  const chunks = FORMATS[image[0]]?.(image);
  let count = 0;
  while (count <= max && chunks && !chunks.next().done) count++;
  return count;
}

/** Generators by the first byte of the format. They yield the offset of each chunk. */
const FORMATS: Record<number, (image: Buffer) => Generator<number>> = {
  71: gifChunks, // G
  82: webpChunks, // R
  137: pngChunks,
  255: jpegChunks,
};

function* gifChunks(gif: Buffer) {
  const tableAt = (flags: number) => (flags & 0x80 ? 3 << ((flags & 7) + 1) : 0);
  for (let offset = 13 + tableAt(gif[10]); offset < gif.length; offset++) {
    const kind = gif[offset++];
    if (kind === 0x2c) {
      yield offset;
      offset += 10 + tableAt(gif[offset + 8]); // position, color table and code size
    } else if (kind === 0x21) offset++;
    else return;
    while (gif[offset]) offset += gif[offset] + 1;
  }
}

const WEBP_FRAME = Buffer.from('ANMF').readUInt32LE();

/**
 * Each chunk begins with its type and length, and is padded to an even number of bytes. Frames
 * contain further chunks.
 */
function* webpChunks(webp: Buffer) {
  for (let offset = 12; offset + 8 <= webp.length; ) {
    yield offset;
    const length = webp.readUInt32LE(offset + 4);
    offset += webp.readUInt32LE(offset) === WEBP_FRAME ? 24 : 8 + length + (length % 2);
  }
}

/**
 * Metadata, tables and scans. Within a scan, every second byte can begin a marker without a length.
 */
function* jpegChunks(jpeg: Buffer) {
  for (let offset = 2; offset + 4 <= jpeg.length; offset++) {
    if (jpeg[offset] !== 0xff) continue;
    const kind = jpeg[offset + 1];
    if (kind === 0xd9) return;
    if (kind <= 0x01 || (kind >= 0xd0 && kind <= 0xd7) || kind === 0xff) continue;
    yield offset;
    offset += 1 + jpeg.readUInt16BE(offset + 2);
  }
}

/** Yields only chunks before the pixels: the library reads no others. */
function* pngChunks(png: Buffer) {
  let offset = 8;
  while (offset + 8 <= png.length && chunkType(png, offset) !== 'IDAT') {
    yield offset;
    offset = chunkEnd(png, offset);
  }
}

const chunkType = (png: Buffer, offset: number) => png.toString('latin1', offset + 4, offset + 8);
const chunkEnd = (png: Buffer, offset: number) => offset + 12 + png.readUInt32BE(offset);

/**
 * Whether a PNG is animated. Browsers show all of its frames, but the image library reads only the
 * first one.
 */
export const isAnimatedPng = (image: Buffer) =>
  image[0] === 137 && [...pngChunks(image)].some((offset) => chunkType(image, offset) === 'acTL');

const TEXT_CHUNKS = ['tEXt', 'zTXt', 'iTXt'];

/**
 * Removes the text chunks of a PNG, which don't affect its appearance. Its chunks must have been
 * counted before.
 */
export function stripTextChunks(image: Buffer): Buffer {
  if (image[0] !== 137) return image;
  const texts = [...pngChunks(image)].filter((offset) =>
    TEXT_CHUNKS.includes(chunkType(image, offset)),
  );
  if (!texts.length) return image;
  const starts = [0, ...texts.map((offset) => chunkEnd(image, offset))];
  return Buffer.concat(starts.map((start, index) => image.subarray(start, texts[index])));
}
