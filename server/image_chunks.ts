// Somebody can make a picture of hundreds of thousands of parts, or put a few texts into it that unpack to gigabytes. The
// library (`images.ts`) reads all of that with the head. So the parts are counted before, and the texts are left out.

/** How many parts a picture consists of, up to one too many: the frames of a GIF, else what its format calls chunks. */
export function countChunks(image: Buffer, max: number): number {
  const chunks = FORMATS[image[0]]?.(image);
  let count = 0;
  while (count <= max && chunks && !chunks.next().done) count++;
  return count;
}

/** By the first byte. Gives where each part begins. */
const FORMATS: Record<number, (image: Buffer) => Generator<number>> = {
  71: gifChunks, // G
  82: webpChunks, // R
  137: pngChunks,
  255: jpegChunks,
};

function* gifChunks(gif: Buffer) {
  const tableAt = (flags: number) => (flags & 0x80 ? 3 << ((flags & 7) + 1) : 0);
  for (let at = 13 + tableAt(gif[10]); at < gif.length; at++) {
    const kind = gif[at++];
    if (kind === 0x2c) {
      yield at;
      at += 10 + tableAt(gif[at + 8]); // its place, colours and the size of its codes
    } else if (kind === 0x21) at++;
    else return;
    while (gif[at]) at += gif[at] + 1;
  }
}

const WEBP_FRAME = Buffer.from('ANMF').readUInt32LE();

/** Each part begins with its kind and its length, and fills an even number of bytes. A frame holds further parts. */
function* webpChunks(webp: Buffer) {
  for (let at = 12; at + 8 <= webp.length; ) {
    yield at;
    const length = webp.readUInt32LE(at + 4);
    at += webp.readUInt32LE(at) === WEBP_FRAME ? 24 : 8 + length + (length % 2);
  }
}

/** Notes, tables and scans. Within a scan a mark without a length may stand at every second byte. */
function* jpegChunks(jpeg: Buffer) {
  for (let at = 2; at + 4 <= jpeg.length; at++) {
    if (jpeg[at] !== 0xff) continue;
    const kind = jpeg[at + 1];
    if (kind === 0xd9) return;
    if (kind <= 0x01 || (kind >= 0xd0 && kind <= 0xd7) || kind === 0xff) continue;
    yield at;
    at += 1 + jpeg.readUInt16BE(at + 2);
  }
}

/** Only those before the points: the library reads no others. */
function* pngChunks(png: Buffer) {
  for (let at = 8; at + 8 <= png.length && chunkType(png, at) !== 'IDAT'; at = chunkEnd(png, at)) yield at;
}

const chunkType = (png: Buffer, at: number) => png.toString('latin1', at + 4, at + 8);
const chunkEnd = (png: Buffer, at: number) => at + 12 + png.readUInt32BE(at);

const TEXT_CHUNKS = ['tEXt', 'zTXt', 'iTXt'];

/** Leaves the texts of a PNG out, which have nothing to do with how it looks. The parts must have been counted. */
export function stripTextChunks(image: Buffer): Buffer {
  const isPng = image[0] === 137;
  const texts = isPng ? [...pngChunks(image)].filter((at) => TEXT_CHUNKS.includes(chunkType(image, at))) : [];
  if (!texts.length) return image;
  const starts = [0, ...texts.map((at) => chunkEnd(image, at))];
  return Buffer.concat(starts.map((start, index) => image.subarray(start, texts[index])));
}
