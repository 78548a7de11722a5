import { runInAction } from 'mobx';
import { preferences } from './preferences';

const ACCESS = 'access_token';
const REFRESH = 'refresh_token';

/** The only place that reads and writes the two tokens of a session. They go into no log and no address. */
export const TokenStorage = {
  get accessToken() {
    return preferences.getText(ACCESS) || undefined;
  },
  get refreshToken() {
    return preferences.getText(REFRESH) || undefined;
  },
  async saveAccessToken(token: string) {
    await preferences.set(ACCESS, token);
  },
  async saveTokens(accessToken: string, refreshToken: string) {
    await runInAction(() =>
      Promise.all([preferences.set(ACCESS, accessToken), preferences.set(REFRESH, refreshToken)]),
    );
  },
  async clear() {
    await runInAction(() => Promise.all([preferences.remove(ACCESS), preferences.remove(REFRESH)]));
  },
};
