import { log } from '../../app/log';
import { pickFile, pickFiles } from '../../app/platform/files';
import { type PictureSize, scaledPicture, scaledSize } from '../../app/platform/scaled_picture';
import { localMedia } from '../../app/stores/local_media';
import { keepComingFile } from '../../app/ui/keep_file';
import { ToastService } from '../../app/ui/toast';
import { type AudioBlock, type ImageBlock, newBlockId } from '../blocks';

const MAX_PICTURES = 9;

/** What is found out about a file that stands in the text already: its size, or that it can't be shown. */
export type TellOfFile = (address: string, size?: PictureSize) => void;

export const pickImages = async (tell: TellOfFile) =>
  imageBlocksOf(await pickFiles('image/*', { several: true }), tell);

/**
 * Pictures as blocks, at once. They are read and scaled down while the user writes on, and whoever sends one waits for
 * it. Those that can't be read leave the text again, with a word about it.
 */
export function imageBlocksOf(files: File[], tell: TellOfFile): ImageBlock[] {
  if (files.length > MAX_PICTURES) ToastService.info(`一次最多插入 ${MAX_PICTURES} 张图片`);
  const taken = files.slice(0, MAX_PICTURES);
  const pictures = taken.map((file) => {
    const size = scaledSize(file);
    const url = keepComingFile(size.then((size) => scaledPicture(file, size)));
    size.then((size) => tell(url, size)).catch(() => {});
    return { url, alt: file.name };
  });
  void leaveOutUnread(pictures, tell);
  return pictures.map((picture) => ({ id: newBlockId(), kind: 'image', ...picture }));
}

async function leaveOutUnread(pictures: { url: string; alt: string }[], tell: TellOfFile) {
  const unread: string[] = [];
  for (const { url, alt } of pictures) {
    if (await localMedia.read(url)) continue;
    tell(url);
    unread.push(alt);
  }
  if (unread.length) ToastService.error(`无法读取图片：${unread.join('、')}`);
}

export async function pickAudio(): Promise<AudioBlock[]> {
  const file = await pickFile('audio/*');
  if (!file) return [];
  try {
    if (!file.type.startsWith('audio/') || !(await isPlayable(file))) throw new TypeError(file.type);
    return [{ id: newBlockId(), kind: 'audio', url: keepComingFile(Promise.resolve(file)), caption: file.name }];
  } catch (error) {
    log.warn('选择音频失败', error);
    ToastService.error(`无法播放这段音频：${file.name}`);
    return [];
  }
}

const LONGEST_LOOK = 3000;

/** False for a file that only bears the name of a sound. What this browser can't judge, others may play. */
async function isPlayable(file: Blob): Promise<boolean> {
  const player = new Audio();
  if (!player.canPlayType(file.type)) return true;
  player.src = URL.createObjectURL(file);
  return new Promise<boolean>((resolve) => {
    player.onloadedmetadata = () => resolve(true);
    player.onerror = () => resolve(false);
    setTimeout(resolve, LONGEST_LOOK, true);
  }).finally(() => URL.revokeObjectURL(player.src));
}
