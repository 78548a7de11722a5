import { log } from '../../app/log';
import { pickFile, pickFiles } from '../../app/platform/files';
import { type ImageSize, scaledImageSize, scaleImage } from '../../app/platform/scale_image';
import { saveMediaWhenReady } from '../../app/ui/save_media';
import { ToastService } from '../../app/ui/toast';
import { type AudioBlock, type ImageBlock, newBlockId } from '../blocks';

const MAX_IMAGES = 9;

/** The size of an image, or the seconds of a recording. */
export type MediaMetadata = ImageSize | { duration: number };

/**
 * Reports the size or duration of a file that is already inserted. Without `metadata`, it can't be
 * shown.
 */
export type OnMediaLoaded = (url: string, metadata?: MediaMetadata) => void;

export const pickImages = async (onLoaded: OnMediaLoaded) =>
  imageBlocksOf(await pickFiles('image/*', { multiple: true }), onLoaded);

/**
 * Returns image blocks immediately. The files are read and scaled down while the user types on, and
 * sending the document waits for them. Images that can't be read are removed with an error message.
 */
export function imageBlocksOf(files: File[], onLoaded: OnMediaLoaded): ImageBlock[] {
  if (files.length > MAX_IMAGES) ToastService.info(`一次最多插入 ${MAX_IMAGES} 张图片`);
  const images = files.slice(0, MAX_IMAGES).map((file): PendingFile => {
    const size = scaledImageSize(file);
    const blobPromise = size.then((size) => scaleImage(file, size));
    const url = saveMediaWhenReady(blobPromise);
    size.then((size) => onLoaded(url, size)).catch(() => {});
    return { url, blobPromise, name: file.name };
  });
  void removeFailed(images, '无法读取图片', onLoaded);
  return images.map(({ url, name }) => ({ id: newBlockId(), kind: 'image', url, alt: name }));
}

/** Returns an audio block immediately; its duration is reported later. */
export async function pickAudio(onLoaded: OnMediaLoaded): Promise<AudioBlock[]> {
  const file = await pickFile('audio/*');
  if (!file) return [];
  const duration = readDuration(file);
  const blobPromise = duration.then(() => file);
  const url = saveMediaWhenReady(blobPromise);
  const reportDuration = (seconds?: number) => {
    if (seconds) onLoaded(url, { duration: seconds });
  };
  duration.then(reportDuration).catch(() => {});
  void removeFailed([{ url, blobPromise, name: file.name }], '无法播放这段音频', onLoaded);
  return [{ id: newBlockId(), kind: 'audio', url, caption: file.name }];
}

interface PendingFile {
  url: string;
  blobPromise: Promise<Blob>;
  name: string;
}

async function removeFailed(files: PendingFile[], failure: string, onLoaded: OnMediaLoaded) {
  const failed: string[] = [];
  for (const { url, blobPromise, name } of files) {
    await blobPromise.catch((error) => {
      log.warn(failure, error);
      onLoaded(url);
      failed.push(name);
    });
  }
  if (failed.length) ToastService.error(`${failure}：${failed.join('、')}`);
}

const METADATA_TIMEOUT_MS = 3000;

/**
 * Returns the duration of a recording in seconds, or undefined if this browser can't play it, as
 * others may. Rejects files that only claim to be audio.
 */
async function readDuration(file: File): Promise<number | undefined> {
  if (!file.type.startsWith('audio/')) throw new TypeError(file.type);
  const player = new Audio();
  if (!player.canPlayType(file.type)) return undefined;
  player.src = URL.createObjectURL(file);
  return new Promise<number | undefined>((resolve, reject) => {
    player.onloadedmetadata = () =>
      resolve(Number.isFinite(player.duration) ? player.duration : undefined);
    player.onerror = () => reject(new TypeError(file.type));
    setTimeout(resolve, METADATA_TIMEOUT_MS);
  }).finally(() => URL.revokeObjectURL(player.src));
}
