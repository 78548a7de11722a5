import { preferences } from '../stores/preferences';
import { ToastService } from './toast';

/** Says that something is saved on this device, and how long it holds where the browser keeps nothing. */
export function showSaved(text: string) {
  if (preferences.isLasting) ToastService.success(text);
  else ToastService.warning(`${text}，但关闭窗口后会丢失`);
}
