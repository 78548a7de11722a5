import { localMedia } from '../stores/local_media';
import { ToastService } from './toast';

/** Stores an image or recording on the device. Warns the user if it, mostly for lack of space, lasts for this visit only. */
export async function saveMedia(file: Blob): Promise<string> {
  const address = await localMedia.add(file);
  warnIfNotPersisted(address);
  return address;
}

/** Stores an image or recording that is still being created. Returns its address immediately. */
export function savePendingMedia(file: Promise<Blob>): string {
  const address = localMedia.addPending(file);
  void localMedia.whenReady(address).then(() => warnIfNotPersisted(address));
  return address;
}

function warnIfNotPersisted(address: string) {
  if (localMedia.isInMemoryOnly(address)) ToastService.warning('设备存储空间已满，关闭页面后此文件不会保留');
}
