import { preferences } from '../stores/preferences';
import { ToastService } from './toast';

/**
 * Reports that something was saved on this device. If the browser persists nothing, the toast warns
 * of it, and the browser asks before it closes the tab.
 */
export function showSavedLocallyToast(message: string) {
  if (preferences.isPersistent) return ToastService.success(message);
  globalThis.addEventListener?.('beforeunload', preventUnload);
  ToastService.warning(`${message}，但关闭窗口后会丢失`);
}

const preventUnload = (event: Event) => event.preventDefault();
