import { runInAction } from 'mobx';
import { preferences } from './preferences';

const ACCESS = 'access_token';
const REFRESH = 'refresh_token';
const SIGNED_OUT_SESSIONS = 'left_sessions';

interface Tokens {
  accessToken: string;
  refreshToken: string;
}

/**
 * The only place that reads and writes the two tokens of a session. They must never appear in a log
 * or a URL.
 */
export const TokenStorage = {
  get accessToken() {
    return preferences.getString(ACCESS) || undefined;
  },
  get refreshToken() {
    return preferences.getString(REFRESH) || undefined;
  },
  async saveAccessToken(token: string) {
    await preferences.trySet(ACCESS, token);
  },
  /** Saves the refresh token first: it alone can continue the session if the page closes midway. */
  async saveTokens(accessToken: string, refreshToken: string) {
    await runInAction(() =>
      Promise.all([
        preferences.trySet(REFRESH, refreshToken),
        preferences.trySet(ACCESS, accessToken),
      ]),
    );
  },
  async reload() {
    await Promise.all([preferences.reload(ACCESS), preferences.reload(REFRESH)]);
  },
  async clear() {
    await runInAction(() => Promise.all([preferences.remove(ACCESS), preferences.remove(REFRESH)]));
  },

  /** Sessions that were signed out on this device, but not yet on the server. */
  get signedOutSessions(): Tokens[] {
    return (preferences.getStringList(SIGNED_OUT_SESSIONS) ?? []).map((text) => JSON.parse(text));
  },
  async addSignedOutSession(tokens: Tokens) {
    await preferences.trySet(SIGNED_OUT_SESSIONS, [
      ...(preferences.getStringList(SIGNED_OUT_SESSIONS) ?? []),
      JSON.stringify(tokens),
    ]);
  },
  async removeSignedOutSession({ refreshToken }: Tokens) {
    await preferences.updateList(SIGNED_OUT_SESSIONS, (list) =>
      list.filter((text) => JSON.parse(text).refreshToken !== refreshToken),
    );
  },
};
