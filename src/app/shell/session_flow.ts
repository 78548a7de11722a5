import { isObject, type JsonObject } from '../json';
import { log } from '../log';
import { ApiClient } from '../net/api_client';
import { ApiException, type ApiResponse } from '../net/api_response';
import { errorText } from '../net/error_text';
import { type ProfileUpdateRequest, UserService } from '../net/user_service';
import { session } from '../stores/session_store';
import { TokenStorage } from '../stores/token_storage';
import { UserProfile } from '../stores/user_profile';
import { ToastService } from '../ui/toast';
import { pages } from './pages';

/**
 * Completes every login: stores the user, which makes the application show its shell. Without a
 * user or tokens, the login fails and leaves nothing behind.
 */
export async function completeLogin(
  data: JsonObject | undefined,
  successMessage: string,
  section: 'home' | 'me',
) {
  pages.initialSection = section;
  let isPersisted: boolean;
  try {
    const profile = TokenStorage.accessToken ? await getLoginProfile(data) : undefined;
    if (!profile?.userId) throw new ApiException(24, '登录失败，请重试');
    isPersisted = await session.setUser(profile);
  } catch (error) {
    await session.logout();
    throw error;
  }
  if (isPersisted) ToastService.success(successMessage);
  else ToastService.error('设备存储空间已满，关闭页面后需要重新登录');
}

/** Returns the user's profile from the login's response, or else from the back end. */
export async function getLoginProfile(data: JsonObject = {}): Promise<UserProfile | undefined> {
  const nested = isObject(data.data) ? data.data : {};
  const json = [data.user_profile, data.profile, nested.user_profile, nested.profile].find(
    isObject,
  );
  return json ? UserProfile.fromJson(json) : (await UserService.getMyProfile()).data;
}

/** Updates the stored profile of the signed-in user from the back end. Errors are only logged. */
export async function refreshOwnProfile() {
  try {
    await storeProfile(await UserService.getMyProfile());
  } catch (error) {
    log.warn('加载个人资料失败', error);
  }
}

/** Resolves to the reason if the update fails, otherwise to an empty string. */
export async function saveProfile(changes: ProfileUpdateRequest): Promise<string> {
  try {
    const response = await UserService.updateProfile(changes);
    await storeProfile(response.data ? response : await UserService.getMyProfile());
    return '';
  } catch (error) {
    return errorText(error);
  }
}

/** Ignores the response if the user has changed meanwhile. */
async function storeProfile({ data }: ApiResponse<UserProfile>) {
  if (data && data.userId === session.userId) await session.updateProfile(data);
}

/**
 * Signs out on this device immediately. The server is notified in the background, or when the
 * device is online again.
 */
export async function signOut() {
  const { accessToken, refreshToken } = TokenStorage;
  if (accessToken && refreshToken) {
    await TokenStorage.addSignedOutSession({ accessToken, refreshToken });
  }
  await session.logout();
  pages.signOut();
  ToastService.success('已退出登录');
  void revokeSignedOutSessions();
}

/**
 * Ends sessions on the server that were signed out on this device. Keeps those that fail for the
 * next call.
 */
export async function revokeSignedOutSessions() {
  for (const tokens of TokenStorage.signedOutSessions) {
    const request = { method: 'POST', path: '/security/token/revoke', retryable: true } as const;
    const body = { refresh_token: tokens.refreshToken };
    try {
      await ApiClient.shared.send({ ...request, body, token: tokens.accessToken });
      await TokenStorage.removeSignedOutSession(tokens);
    } catch (error) {
      log.warn('❌ Token 未能注销', error);
    }
  }
}

/**
 * Whenever the tab becomes visible, detects a session that the server has ended, and revokes those
 * that were signed out offline.
 */
export function checkSessionsOnFocus() {
  const check = () => {
    if (document.hidden) return;
    if (session.isSignedIn) void refreshOwnProfile();
    void revokeSignedOutSessions();
  };
  check();
  document.addEventListener('visibilitychange', check);
  window.addEventListener('online', revokeSignedOutSessions);
}
