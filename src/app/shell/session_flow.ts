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
 * The end of every login: notes who signed in, and with that the application shows its shell. A login without a
 * user or without tokens has failed and leaves nothing behind.
 */
export async function completeLogin(data: JsonObject | undefined, text: string, section: 'home' | 'me') {
  pages.initialSection = section;
  let isPersisted: boolean;
  try {
    const profile = TokenStorage.accessToken ? await profileOfLogin(data) : undefined;
    if (!profile?.userId) throw new ApiException(24, '登录失败，请重试');
    isPersisted = await session.setUser(profile);
  } catch (error) {
    await session.logout();
    throw error;
  }
  if (isPersisted) ToastService.success(text);
  else ToastService.error('设备存储空间已满，关闭页面后需要重新登录');
}

/** Who signed in, as the reply to the login tells, or as the back end tells when asked. */
export async function profileOfLogin(data: JsonObject = {}): Promise<UserProfile | undefined> {
  const inner = isObject(data.data) ? data.data : {};
  const json = [data.user_profile, data.profile, inner.user_profile, inner.profile].find(isObject);
  return json ? UserProfile.fromJson(json) : (await UserService.getMyProfile()).data;
}

/** Brings the signed-in user's profile up to date. */
export async function loadOwnProfile() {
  try {
    await storeProfile(await UserService.getMyProfile());
  } catch (error) {
    log.warn('加载个人资料失败', error);
  }
}

/** Changes the signed-in user's profile. The reason when that failed, else the empty text. */
export async function saveProfile(change: ProfileUpdateRequest): Promise<string> {
  try {
    const reply = await UserService.updateProfile(change);
    await storeProfile(reply.data ? reply : await UserService.getMyProfile());
    return '';
  } catch (error) {
    return errorText(error);
  }
}

/** A reply counts only while the same user is signed in. */
async function storeProfile({ data }: ApiResponse<UserProfile>) {
  if (data && data.userId === session.userId) await session.updateProfile(data);
}

/** Signs out on this device at once; the server learns of it in the background, or when the network is back. */
export async function signOut(text = '已退出登录') {
  const { accessToken, refreshToken } = TokenStorage;
  if (accessToken && refreshToken) await TokenStorage.addSignedOutSession({ accessToken, refreshToken });
  await session.logout();
  pages.signOut();
  ToastService.success(text);
  void revokeSignedOutSessions();
}

/** Tells the server of the sessions that were left on this device. */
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
 * Whenever the window comes into sight, notices that this session was ended elsewhere, and ends those that were left
 * here without a network.
 */
export function checkSessionsOnFocus() {
  const check = () => {
    if (document.hidden) return;
    if (session.isSignedIn) void loadOwnProfile();
    void revokeSignedOutSessions();
  };
  check();
  document.addEventListener('visibilitychange', check);
  window.addEventListener('online', revokeSignedOutSessions);
}
