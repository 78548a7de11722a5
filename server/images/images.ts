import sharp from 'sharp';
import { ApiError } from '../errors';
import { FairQueue } from '../limits/fair_queue';
import { countChunks, isAnimatedPng, stripTextChunks } from './image_chunks';

sharp.concurrency(1); // otherwise one image takes every processor
// Formats that describe a drawing can take hours to render.
sharp.block({ operation: ['VipsForeignLoad'] });
sharp.unblock({
  operation: ['Jpeg', 'Png', 'Webp', 'Nsgif'].map((format) => `VipsForeignLoad${format}`),
});

/**
 * More than cameras and screens produce, and no more than a reader's device draws without freezing.
 */
const MAX_PIXELS = 40_000_000;

/** For images that can't be read row by row: each pixel takes up to eight bytes of memory. */
const MAX_BUFFERED_PIXELS = 12_000_000;
const MAX_FRAME_PIXELS = 4_000_000;
const MAX_FRAMES = 500;

/**
 * An animated WebP has up to three chunks per frame. A JPEG has some dozens, and one per 64 kB of
 * long metadata.
 */
const MAX_CHUNKS = 3 * MAX_FRAMES + 100;

const AVATAR_SIDE = 512;
const ANIMATED_AVATAR_SIDE = 256;
const COVER = { width: 480, height: 1000 };

/** The type of all images that are created here. */
export const OUTPUT_IMAGE_TYPE = 'image/webp';

/** Each task takes much memory, and one of the few threads that also read files. */
const imageQueue = new FairQueue(1);
/** Animations can take ten seconds each. Still images don't wait for them. */
const animationQueue = new FairQueue(1);

/** Rejects an image that would freeze the devices of its readers. Reads only its header. */
export async function validateImage(upload: Buffer) {
  const { width, height, frames, maxPixels } = await inspect(upload);
  validateResolution(width, height, frames > 1 ? MAX_FRAME_PIXELS : maxPixels);
  // The detection of file types rejects most of them, but gives up after some chunks.
  if (isAnimatedPng(upload)) throw new ApiError(400, '不支持的文件格式');
}

/** Creates a square avatar of at most 512 pixels a side. It is animated if the image is. */
export async function createAvatar(upload: Buffer, client: string): Promise<Buffer> {
  const { image, width, height, frames, maxPixels } = await inspect(upload);
  validateResolution(width, height * frames, maxPixels);
  const side = Math.min(width, height, frames > 1 ? ANIMATED_AVATAR_SIDE : AVATAR_SIDE);
  const avatar = sharp(image, { animated: true }).autoOrient().resize(side, side).webp();
  const queue = frames > 1 ? animationQueue : imageQueue;
  return queue.run(client, () => avatar.toBuffer().catch(rejectCorrupt));
}

/**
 * Creates a small copy for lists, of at most 1000 pixels a side. The image is loaded only when it
 * is next in the queue.
 */
export function createCoverImage(read: () => Promise<Buffer>, client: string): Promise<Buffer> {
  return imageQueue.run(client, async () => {
    const { image, width: fullWidth, height } = await inspect(await read());
    const width = Math.min(fullWidth, COVER.width);
    const size = { width, height: Math.min(Math.ceil((height * width) / fullWidth), COVER.height) };
    return sharp(image).autoOrient().resize(size).webp().toBuffer();
  });
}

function rejectCorrupt(): never {
  throw new ApiError(400, '图片已损坏，无法读取');
}

/** Returns the dimensions of an image, and the part of it that the library may read. */
async function inspect(upload: Buffer) {
  if (countChunks(upload, MAX_CHUNKS) > MAX_CHUNKS) {
    throw new ApiError(400, `图片帧数或附加信息过多，动图最多 ${MAX_FRAMES} 帧`);
  }
  const image = stripTextChunks(upload);
  const {
    autoOrient,
    pages: frames = 1,
    isProgressive,
    format,
  } = await sharp(image).metadata().catch(rejectCorrupt);
  if (frames > MAX_FRAMES) throw new ApiError(400, `动图有 ${frames} 帧，最多 ${MAX_FRAMES} 帧`);
  const isStillGif = format === 'gif' && frames === 1;
  const maxPixels = isProgressive || isStillGif ? MAX_BUFFERED_PIXELS : MAX_PIXELS;
  return { image, ...autoOrient, frames, maxPixels };
}

function validateResolution(width: number, height: number, maxPixels: number) {
  if (width * height > maxPixels) {
    throw new ApiError(400, `图片尺寸过大（${width}×${height}），请缩小后再上传`);
  }
}
