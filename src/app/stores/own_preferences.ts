import { log } from '../log';
import { preferences } from './preferences';
import { session } from './session_store';

/** The preference in which the signed-in user has something that the next one on this device doesn't see. */
export const ownKey = (key: string) => `${key} ${session.userId}`;

/** Older versions kept one of each for everybody: it goes to whoever is signed in. */
export async function takeOverShared(keys: readonly string[]) {
  for (const key of keys) {
    const shared = preferences.getTextList(key);
    if (!shared) continue;
    try {
      if (session.isSignedIn) await preferences.changeList(ownKey(key), (own) => [...own, ...shared]);
      await preferences.remove(key);
    } catch (error) {
      log.warn('❌ [Preferences] still shared', error);
    }
  }
}
