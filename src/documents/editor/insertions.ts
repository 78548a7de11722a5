import { log } from '../../app/log';
import { pickFile, pickFiles } from '../../app/platform/files';
import { scaledPicture } from '../../app/platform/scaled_picture';
import { keepFile } from '../../app/ui/keep_file';
import { ToastService } from '../../app/ui/toast';
import { type AudioBlock, type ImageBlock, newBlockId } from '../blocks';

const MAX_PICTURES = 9;

export const pickImages = async () => imageBlocksOf(await pickFiles('image/*', { several: true }));

/** Keeps pictures on the device, scaled down; one that can't be read is left out with a word about it. */
export async function imageBlocksOf(files: File[]): Promise<ImageBlock[]> {
  const blocks: ImageBlock[] = [];
  for (const file of files.slice(0, MAX_PICTURES)) {
    try {
      const { picture, width, height } = await scaledPicture(file);
      const url = await keepFile(picture);
      blocks.push({ id: newBlockId(), kind: 'image', url, alt: file.name, width, height });
    } catch (error) {
      log.warn('图片处理失败', error);
      ToastService.error(`无法读取图片：${file.name}`);
    }
  }
  if (files.length > MAX_PICTURES) ToastService.info(`一次最多插入 ${MAX_PICTURES} 张图片`);
  return blocks;
}

export async function pickAudio(): Promise<AudioBlock[]> {
  const file = await pickFile('audio/*');
  if (!file) return [];
  try {
    if (!file.type.startsWith('audio/') || !(await isPlayable(file))) throw new TypeError(file.type);
    return [{ id: newBlockId(), kind: 'audio', url: await keepFile(file), caption: file.name }];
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
