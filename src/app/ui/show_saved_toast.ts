import { preferences } from '../stores/preferences';
import { ToastService } from './toast';

/**
 * Says that something is saved on this device. Where the browser keeps nothing it says that, too, and the browser asks
 * before it closes the window.
 */
export function showSavedToast(text: string) {
  if (preferences.isPersistent) return ToastService.success(text);
  globalThis.addEventListener?.('beforeunload', preventUnload);
  ToastService.warning(`${text}，但关闭窗口后会丢失`);
}

const preventUnload = (event: Event) => event.preventDefault();
