import { isObject } from '../json';
import { log } from '../log';
import { withTabLock } from '../platform/tab_locks';
import { session } from '../stores/session_store';
import { TokenStorage } from '../stores/token_storage';
import { ToastService } from '../ui/toast';
import type { ApiRequest, RawResponse } from './api_request';
import { ERROR_CODES } from './error_codes';
import { describeToken } from './token_log';

/** The session is over, and the user has to sign in again. */
export class RefreshTokenExpiredException extends Error {}

/**
 * Refreshes the tokens when the access token has expired, once for all requests that wait for it.
 */
export class AuthInterceptor {
  private pendingRefresh?: Promise<boolean>;

  constructor(private readonly exchange: (request: ApiRequest) => Promise<RawResponse>) {}

  /** Resolves to true if there is another access token than the rejected one. */
  async refresh(rejectedToken?: string): Promise<boolean> {
    this.pendingRefresh ??= withTabLock('tokens', () =>
      this.refreshIfNeeded(rejectedToken),
    ).finally(() => {
      this.pendingRefresh = undefined;
    });
    return this.pendingRefresh;
  }

  private async refreshIfNeeded(rejectedToken?: string): Promise<boolean> {
    // Another tab may have refreshed them while this one waited.
    await session.reload().catch((error) => log.warn('❌ Token 未能读取', error));
    const { accessToken, refreshToken } = TokenStorage;
    if (accessToken && accessToken !== rejectedToken) return true;
    return refreshToken ? this.refreshTokens(refreshToken) : endSession('请重新登录');
  }

  private async refreshTokens(refreshToken: string): Promise<boolean> {
    log.info(describeToken('Refresh Token', refreshToken));
    log.info(describeToken('Access Token', TokenStorage.accessToken));
    const { body } = await this.requestTokens(refreshToken);
    // The user signed out or in again meanwhile, perhaps in another tab: the response belongs to no
    // session.
    if (TokenStorage.refreshToken !== refreshToken) return TokenStorage.accessToken !== undefined;
    if (!isObject(body)) return false;
    if (body.code === ERROR_CODES.sessionExpired) {
      return endSession(sessionErrorText(String(body.msg ?? '')));
    }
    const data = isObject(body.data) ? body.data : {};
    const newAccess = data.access_token ?? body.access_token;
    const newRefresh = data.refresh_token ?? body.refresh_token;
    if (typeof newAccess !== 'string' || !newAccess) return false;
    if (typeof newRefresh === 'string' && newRefresh) {
      await TokenStorage.saveTokens(newAccess, newRefresh);
    } else {
      await TokenStorage.saveAccessToken(newAccess);
    }
    log.info('✅ Token 刷新成功');
    return true;
  }

  private async requestTokens(refreshToken: string): Promise<RawResponse> {
    const request = {
      method: 'POST',
      body: { refresh_token: refreshToken },
      omitAuth: true,
      retryable: true,
    } as const;
    const response = await this.exchange({ ...request, path: '/security/token/refresh' });
    const noRoute =
      isObject(response.body) && String(response.body.message ?? '').includes('no Route matched');
    if (response.status !== 404 && !noRoute) return response;
    return this.exchange({ ...request, path: '/security/token/refresh', omitApiPrefix: true });
  }
}

/**
 * Signs the user out, whichever request reports the end of the session. Open pages are kept until
 * the same user signs in again.
 */
async function endSession(reason: string): Promise<never> {
  if (session.isSignedIn) {
    await session.logout();
    const notify = () =>
      ToastService.show('登录已失效，请重新登录', { type: 'warning', duration: 'long' });
    setTimeout(notify); // after the rejected request has shown its own error
  }
  throw new RefreshTokenExpiredException(reason);
}

function sessionErrorText(message: string) {
  return message.includes('意外的签名方法') || message.includes('RS256')
    ? '登录信息验证失败，请重新登录\n（提示：后端需要支持 RS256 签名算法）'
    : 'Refresh Token 已失效，请重新登录';
}
