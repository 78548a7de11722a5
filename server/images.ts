import sharp from 'sharp';
import { ApiError } from './backend/http';
import { FairQueue } from './fair_queue';
import { countChunks, stripTextChunks } from './image_chunks';

sharp.concurrency(1); // else one image takes every processor
// Formats that describe a drawing can have one drawn that takes hours.
sharp.block({ operation: ['VipsForeignLoad'] });
sharp.unblock({ operation: ['Jpeg', 'Png', 'Webp', 'Nsgif'].map((format) => `VipsForeignLoad${format}`) });

/** More than cameras and screens give, and no more than a reader's device draws without a stop. */
const MAX_PIXELS = 40_000_000;

/** For pictures that can't be read row by row: each point takes up to eight bytes of memory. */
const MAX_BUFFERED_PIXELS = 12_000_000;
const MAX_FRAME_PIXELS = 4_000_000;
const MAX_FRAMES = 500;

/** Each frame of a moving WebP has up to three. A JPEG has some dozens, and one more for each 64 kB of a large note. */
const MAX_CHUNKS = 3 * MAX_FRAMES + 100;

const AVATAR_SIDE = 512;
const ANIMATED_AVATAR_SIDE = 256;
const COVER = { width: 480, height: 1000 };

/** The type of every picture that is made here. */
export const IMAGE_TYPE = 'image/webp';

/** Each takes much memory, and a thread that others need, too. */
const imageQueue = new FairQueue(1);

/** Refuses a picture that would keep the devices of its readers busy. Only its head is read. */
export async function validateImage(sent: Buffer) {
  const { width, height, frames, maxPixels } = await inspect(sent);
  validateResolution(width, height, frames > 1 ? MAX_FRAME_PIXELS : maxPixels);
}

/** A square of at most 512 points a side, which moves if the picture does. */
export async function createAvatar(sent: Buffer, client: string): Promise<Buffer> {
  const { image, width, height, frames, maxPixels } = await inspect(sent);
  validateResolution(width, height * frames, maxPixels);
  const side = Math.min(width, height, frames > 1 ? ANIMATED_AVATAR_SIDE : AVATAR_SIDE);
  const avatar = sharp(image, { animated: true }).autoOrient().resize(side, side).webp();
  return imageQueue.run(client, () => avatar.toBuffer().catch(rejectCorrupt));
}

/** A small copy for lists, of at most 1000 points a side. The picture is taken into memory when its turn comes. */
export function createCoverImage(read: () => Promise<Buffer>, client: string): Promise<Buffer> {
  return imageQueue.run(client, async () => {
    const { image, width: whole, height } = await inspect(await read());
    const width = Math.min(whole, COVER.width);
    const size = { width, height: Math.min(Math.ceil((height * width) / whole), COVER.height) };
    return sharp(image).autoOrient().resize(size).webp().toBuffer();
  });
}

function rejectCorrupt(): never {
  throw new ApiError(400, '图片已损坏，无法读取');
}

/** The measures of a picture, and what of it the library may read. */
async function inspect(sent: Buffer) {
  if (countChunks(sent, MAX_CHUNKS) > MAX_CHUNKS)
    throw new ApiError(400, `图片帧数或附加信息过多，动图最多 ${MAX_FRAMES} 帧`);
  const image = stripTextChunks(sent);
  const { autoOrient, pages: frames = 1, isProgressive, format } = await sharp(image).metadata().catch(rejectCorrupt);
  if (frames > MAX_FRAMES) throw new ApiError(400, `动图有 ${frames} 帧，最多 ${MAX_FRAMES} 帧`);
  const isStillGif = format === 'gif' && frames === 1;
  const maxPixels = isProgressive || isStillGif ? MAX_BUFFERED_PIXELS : MAX_PIXELS;
  return { image, ...autoOrient, frames, maxPixels };
}

function validateResolution(width: number, height: number, maxPixels: number) {
  if (width * height > maxPixels) throw new ApiError(400, `图片尺寸过大（${width}×${height}），请缩小后再上传`);
}
