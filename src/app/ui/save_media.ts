import { localMedia } from '../stores/local_media';
import { ToastService } from './toast';

/**
 * Stores an image or recording on the device, and returns its local URL. Warns the user if it,
 * mostly for lack of space, lasts for this visit only.
 */
export async function saveMedia(file: Blob): Promise<string> {
  const localUrl = await localMedia.add(file);
  warnIfNotPersisted(localUrl);
  return localUrl;
}

/** Stores an image or recording that is still being created. Returns its local URL immediately. */
export function saveMediaWhenReady(file: Promise<Blob>): string {
  const localUrl = localMedia.addWhenReady(file);
  void localMedia.whenReady(localUrl).then(() => warnIfNotPersisted(localUrl));
  return localUrl;
}

function warnIfNotPersisted(localUrl: string) {
  if (localMedia.isInMemoryOnly(localUrl)) {
    ToastService.warning('设备存储空间已满，关闭页面后此文件不会保留');
  }
}
