import { log } from '../log';
import { preferences } from './preferences';
import { session } from './session_store';

/** The preference in which the signed-in user has something that the next one on this device doesn't see. */
export const userKey = (key: string) => `${key} ${session.userId}`;

/** Older versions kept one of each for everybody: it goes to whoever is signed in. */
export async function migrateSharedPreferences(keys: readonly string[]) {
  for (const key of keys) {
    const shared = preferences.getStringList(key);
    if (!shared) continue;
    try {
      if (session.isSignedIn) await preferences.updateList(userKey(key), (own) => [...own, ...shared]);
      await preferences.remove(key);
    } catch (error) {
      log.warn('❌ [Preferences] still shared', error);
    }
  }
}
