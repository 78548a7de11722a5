import { stripMetadata } from './strip_metadata';

const MAX_WIDTH = 1200;

export interface ImageSize {
  width: number;
  height: number;
}

/** The size that a picture will have here, known long before it is. Throws when the file is none that the browser knows. */
export async function scaledImageSize(file: Blob): Promise<ImageSize> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve;
      image.onerror = () => reject(new TypeError('no picture'));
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
 * Whether what is read from a drawing isn't what was drawn: some browsers can be told to give stripes instead, so that no
 * site knows a device by the way it draws. Others only add a little noise, which nobody sees.
 */
export function isCanvasReadbackBlocked(): boolean {
  const context = new OffscreenCanvas(8, 8).getContext('2d')!;
  context.fillStyle = 'rgb(128 128 128)';
  context.fillRect(0, 0, 8, 8);
  return context.getImageData(0, 0, 8, 8).data.some((part, i) => i % 4 < 3 && Math.abs(part - 128) > 16);
}

/**
 * A JPEG of at most 1200 pixels' width, or the picture in its own size where nothing can be drawn. One at a time: each
 * takes the memory of the whole picture.
 */
export function scaleImage(file: Blob, size?: ImageSize): Promise<Blob> {
  if (isCanvasReadbackBlocked()) return stripMetadata(file);
  const scaled = queue.then(async () => draw(file, size ?? (await scaledImageSize(file))));
  queue = scaled.catch(() => {});
  return scaled;
}

/** The browser scales it aside, so that the page goes on meanwhile. */
async function draw(file: Blob, { width, height }: ImageSize): Promise<Blob> {
  const source = await createImageBitmap(file, { resizeWidth: width, resizeHeight: height, resizeQuality: 'high' });
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#fff'; // behind transparent pictures
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high'; // for browsers that give it in its own size
  context.drawImage(source, 0, 0, width, height);
  source.close();
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.85 });
}
