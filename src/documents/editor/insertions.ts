import { log } from '../../app/log';
import { pickFile, pickFiles } from '../../app/platform/files';
import { type PictureSize, scaledPicture, scaledSize } from '../../app/platform/scaled_picture';
import { keepComingFile } from '../../app/ui/keep_file';
import { ToastService } from '../../app/ui/toast';
import { type AudioBlock, type ImageBlock, newBlockId } from '../blocks';

const MAX_PICTURES = 9;

/** The size of a picture, or the seconds of a recording. */
export type FileMeasure = PictureSize | { duration: number };

/** What is found out about a file that stands in the text already: how large or long it is, or that it can't be shown. */
export type TellOfFile = (address: string, measure?: FileMeasure) => void;

export const pickImages = async (tell: TellOfFile) =>
  imageBlocksOf(await pickFiles('image/*', { several: true }), tell);

/**
 * Pictures as blocks, at once. They are read and scaled down while the user writes on, and whoever sends one waits for
 * it. Those that can't be read leave the text again, with a word about it.
 */
export function imageBlocksOf(files: File[], tell: TellOfFile): ImageBlock[] {
  if (files.length > MAX_PICTURES) ToastService.info(`一次最多插入 ${MAX_PICTURES} 张图片`);
  const pictures = files.slice(0, MAX_PICTURES).map((file): ComingFile => {
    const size = scaledSize(file);
    const made = size.then((size) => scaledPicture(file, size));
    const url = keepComingFile(made);
    size.then((size) => tell(url, size)).catch(() => {});
    return { url, made, name: file.name };
  });
  void leaveOutFailed(pictures, '无法读取图片', tell);
  return pictures.map(({ url, name }) => ({ id: newBlockId(), kind: 'image', url, alt: name }));
}

/** A recording as a block, at once; its length is found out later. */
export async function pickAudio(tell: TellOfFile): Promise<AudioBlock[]> {
  const file = await pickFile('audio/*');
  if (!file) return [];
  const duration = lengthOf(file);
  const made = duration.then(() => file);
  const url = keepComingFile(made);
  duration.then((seconds) => seconds && tell(url, { duration: seconds })).catch(() => {});
  void leaveOutFailed([{ url, made, name: file.name }], '无法播放这段音频', tell);
  return [{ id: newBlockId(), kind: 'audio', url, caption: file.name }];
}

interface ComingFile {
  url: string;
  made: Promise<Blob>;
  name: string;
}

async function leaveOutFailed(files: ComingFile[], failure: string, tell: TellOfFile) {
  const failed: string[] = [];
  for (const { url, made, name } of files) {
    await made.catch((error) => {
      log.warn(failure, error);
      tell(url);
      failed.push(name);
    });
  }
  if (failed.length) ToastService.error(`${failure}：${failed.join('、')}`);
}

const LONGEST_LOOK = 3000;

/**
 * How many seconds a recording lasts, where this browser can tell: what it can't judge, others may play. Fails for a
 * file that only bears the name of a sound.
 */
async function lengthOf(file: File): Promise<number | undefined> {
  if (!file.type.startsWith('audio/')) throw new TypeError(file.type);
  const player = new Audio();
  if (!player.canPlayType(file.type)) return undefined;
  player.src = URL.createObjectURL(file);
  return new Promise<number | undefined>((resolve, reject) => {
    player.onloadedmetadata = () => resolve(Number.isFinite(player.duration) ? player.duration : undefined);
    player.onerror = () => reject(new TypeError(file.type));
    setTimeout(resolve, LONGEST_LOOK);
  }).finally(() => URL.revokeObjectURL(player.src));
}
