import { config } from '../config';
import { isObject, requireObject } from '../json';
import { UserProfile } from '../stores/user_profile';
import { ApiClient } from './api_client';
import { ApiException } from './api_response';
import { fetchRawResponse, parseEnvelope, unwrapProfile } from './fetch_raw_response';

export interface ProfileUpdateRequest {
  nickname?: string;
  avatar?: string;
  bio?: string;
  gender?: number;
  interests?: string;
  lunar_birthday?: string;
  solar_birthday?: string;
}

/** Endpoints for the profiles of the signed-in user and of others. */
export const UserService = {
  async getMyProfile() {
    const response = await fetchRawResponse('GET', '/user/profile', { query: { mask: 'false' } });
    return parseEnvelope(unwrapProfile(response), UserProfile.fromJson);
  },

  async getUserProfile(userId: string) {
    const response = await fetchRawResponse('GET', `/user/${encodeURIComponent(userId)}/profile`);
    return parseEnvelope(unwrapProfile(response), UserProfile.fromJson);
  },

  async updateProfile(request: ProfileUpdateRequest) {
    const response = await fetchRawResponse('PUT', '/user/profile/update', { body: request });
    return parseEnvelope(unwrapProfile(response), UserProfile.fromJson);
  },

  async getAvatarRules() {
    return parseEnvelope(await fetchRawResponse('GET', '/user/avatar/rules'), requireObject);
  },

  async uploadAvatar(image: Blob, fileName: string) {
    const body = new FormData();
    body.append('avatar', image, fileName);
    return parseEnvelope(
      await fetchRawResponse('POST', '/user/avatar', { body, retryable: true }),
      requireObject,
    );
  },

  async deleteAccount(userId: string) {
    if (!userId) throw new ApiException(-1, '用户ID不能为空');
    const { status, body } = await ApiClient.shared.send({
      method: 'DELETE',
      path: `/users/${encodeURIComponent(userId)}`,
      base: config.communityBase,
      // A retry would mistake a server without this endpoint for a completed deletion.
      retryable: false,
    });
    if (status === 204) return;
    if (status !== 200 || !isObject(body)) throw new ApiException(status, '注销请求失败');
    const { code, message } = body;
    if (code === 0 || code === 200) return;
    if (code === 404) throw new ApiException(404, '用户不存在');
    throw new ApiException(
      typeof code === 'number' ? code : -1,
      String(message ?? body.msg ?? '注销失败'),
    );
  },
};
