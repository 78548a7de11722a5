import { log } from '../../app/log';
import { pickFile, pickFiles } from '../../app/platform/files';
import { type PictureSize, scaledPicture, scaledSize } from '../../app/platform/scaled_picture';
import { keepComingFile } from '../../app/ui/keep_file';
import { ToastService } from '../../app/ui/toast';
import { type AudioBlock, type ImageBlock, newBlockId } from '../blocks';

const MAX_PICTURES = 9;

export const pickImages = async () => imageBlocksOf(await pickFiles('image/*', { several: true }));

/**
 * Pictures as blocks. They are scaled down while the user writes on; whoever sends one waits for it. Those that can't be
 * read are left out with a word about it.
 */
export async function imageBlocksOf(files: File[]): Promise<ImageBlock[]> {
  if (files.length > MAX_PICTURES) ToastService.info(`一次最多插入 ${MAX_PICTURES} 张图片`);
  const unread: string[] = [];
  const blocks = await Promise.all(
    files.slice(0, MAX_PICTURES).map(async (file) => {
      const size = await scaledSize(file).catch(() => void unread.push(file.name));
      return size ? [imageBlock(file, size)] : [];
    }),
  );
  if (unread.length) tellUnread(unread.join('、'));
  return blocks.flat();
}

function imageBlock(file: File, size: PictureSize): ImageBlock {
  const picture = scaledPicture(file, size);
  picture.catch(() => tellUnread(file.name)); // its place in the text shows it, too
  return { id: newBlockId(), kind: 'image', url: keepComingFile(picture), alt: file.name, ...size };
}

const tellUnread = (names: string) => ToastService.error(`无法读取图片：${names}`);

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
