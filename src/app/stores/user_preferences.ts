import { log } from '../log';
import { preferences } from './preferences';
import { session } from './session_store';

/** Returns the user's own key for a preference, which the next user of this device doesn't see. */
export const userKey = (key: string) => `${key} ${session.userId}`;

/** Moves preferences that older versions shared between all users to the signed-in user. */
export async function migrateSharedPreferences(keys: readonly string[]) {
  for (const key of keys) {
    const shared = preferences.getStringList(key);
    if (!shared) continue;
    try {
      if (session.isSignedIn) {
        await preferences.updateList(userKey(key), (own) => [...own, ...shared]);
      }
      await preferences.remove(key);
    } catch (error) {
      log.warn('❌ [Preferences] still shared', error);
    }
  }
}
