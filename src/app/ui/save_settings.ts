import { runInAction } from 'mobx';
import type { PreferenceValue } from '../stores/preference_storage';
import { type PreferenceStore, preferences } from '../stores/preferences';
import { ToastService } from './toast';

/**
 * Changes any number of settings at once; undefined restores the default. Warns the user if the
 * device, mostly for lack of space, keeps them for this visit only.
 */
export async function saveSettings(
  changes: readonly (readonly [key: string, value: PreferenceValue | undefined])[],
  store: Pick<PreferenceStore, 'trySet' | 'remove'> = preferences,
) {
  const restore = (key: string) =>
    store.remove(key).then(
      () => true,
      () => false,
    );
  const persisted = await runInAction(() =>
    Promise.all(
      changes.map(([key, value]) =>
        value === undefined ? restore(key) : store.trySet(key, value),
      ),
    ),
  );
  if (!persisted.every(Boolean)) ToastService.warning('设备存储空间已满，关闭页面后此设置不会保留');
}
