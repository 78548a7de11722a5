import { runInAction } from 'mobx';
import { preferences } from './preferences';

const ACCESS = 'access_token';
const REFRESH = 'refresh_token';
const LEFT = 'left_sessions';

interface Tokens {
  accessToken: string;
  refreshToken: string;
}

/** The only place that reads and writes the two tokens of a session. They go into no log and no address. */
export const TokenStorage = {
  get accessToken() {
    return preferences.getText(ACCESS) || undefined;
  },
  get refreshToken() {
    return preferences.getText(REFRESH) || undefined;
  },
  async saveAccessToken(token: string) {
    await preferences.hold(ACCESS, token);
  },
  /** Stores the refresh token first: with it alone a session goes on, should the page end in between. */
  async saveTokens(accessToken: string, refreshToken: string) {
    await runInAction(() =>
      Promise.all([preferences.hold(REFRESH, refreshToken), preferences.hold(ACCESS, accessToken)]),
    );
  },
  async reread() {
    await Promise.all([preferences.reread(ACCESS), preferences.reread(REFRESH)]);
  },
  async clear() {
    await runInAction(() => Promise.all([preferences.remove(ACCESS), preferences.remove(REFRESH)]));
  },

  /** Sessions that the user has left and the server still keeps. */
  get left(): Tokens[] {
    return (preferences.getTextList(LEFT) ?? []).map((text) => JSON.parse(text));
  },
  async addLeft(tokens: Tokens) {
    await preferences.hold(LEFT, [...(preferences.getTextList(LEFT) ?? []), JSON.stringify(tokens)]);
  },
  async removeLeft({ refreshToken }: Tokens) {
    await preferences.changeList(LEFT, (list) => list.filter((text) => JSON.parse(text).refreshToken !== refreshToken));
  },
};
