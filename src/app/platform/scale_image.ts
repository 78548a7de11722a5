import { stripMetadata } from './strip_metadata';

const MAX_WIDTH = 1200;

export interface ImageSize {
  width: number;
  height: number;
}

/**
 * Returns the size that an image will have after scaling, long before it is scaled. Throws if the
 * browser can't read the image.
 */
export async function scaledImageSize(file: Blob): Promise<ImageSize> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve;
      image.onerror = () => reject(new TypeError('not an image'));
    });
    const { naturalWidth, naturalHeight } = image;
    const width = Math.min(naturalWidth, MAX_WIDTH);
    return { width, height: Math.max(1, Math.round((naturalHeight * width) / naturalWidth)) };
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

let queue: Promise<unknown> = Promise.resolve();

/**
 * Whether the browser falsifies the data read from a canvas. Some can return stripes, so that no
 * site recognizes a device by its rendering. Others only add a little noise, which is invisible.
 */
export function isCanvasReadbackBlocked(): boolean {
  const context = new OffscreenCanvas(8, 8).getContext('2d')!;
  context.fillStyle = 'rgb(128 128 128)';
  context.fillRect(0, 0, 8, 8);
  return context
    .getImageData(0, 0, 8, 8)
    .data.some((value, i) => i % 4 < 3 && Math.abs(value - 128) > 16);
}

/**
 * Converts an image to a JPEG at most 1200 pixels wide, or keeps its size where the canvas is
 * falsified. Runs one at a time, since each needs memory for the whole image.
 */
export function scaleImage(file: Blob, size?: ImageSize): Promise<Blob> {
  if (isCanvasReadbackBlocked()) return stripMetadata(file);
  const scaled = queue.then(async () => draw(file, size ?? (await scaledImageSize(file))));
  queue = scaled.catch(() => {});
  return scaled;
}

/** The browser scales in the background, so that the page stays responsive. */
async function draw(file: Blob, { width, height }: ImageSize): Promise<Blob> {
  const source = await createImageBitmap(file, {
    resizeWidth: width,
    resizeHeight: height,
    resizeQuality: 'high',
  });
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#fff'; // behind transparent images
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high'; // for browsers that ignore `resizeWidth`
  context.drawImage(source, 0, 0, width, height);
  source.close();
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.85 });
}
