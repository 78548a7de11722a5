import { isObject, type JsonObject, requireObject } from '../app/json';
import type { ApiRequest } from '../app/net/api_request';
import { ApiException, type ApiResponse } from '../app/net/api_response';
import { fetchRawResponse, parseEnvelope } from '../app/net/fetch_raw_response';
import { randomId } from '../app/platform/random';
import { session } from '../app/stores/session_store';
import { TokenStorage } from '../app/stores/token_storage';

interface Credentials {
  code?: string;
  password?: string;
}

/**
 * Requests for login, passwords, SMS codes and captchas. `app/shell/session_flow.ts` manages the
 * session.
 */
export const AuthService = {
  /** Signs in and stores the tokens of the new session. */
  async login(
    type: 'sms-code' | 'password' | 'wechat',
    phone: string,
    { code, password }: Credentials = {},
  ) {
    const credentials = {
      login_type: type,
      phone: phone || undefined,
      [type === 'wechat' ? 'wechat_code' : 'code']: code,
      password,
    };
    const rawResponse = await withIdempotencyKey((attempt) =>
      fetchRawResponse('POST', '/user/login', {
        body: { ...credentials, attempt },
        omitAuth: true,
        retryable: true,
      }),
    );
    const response = parseEnvelope(rawResponse, requireObject, '登录');
    await saveTokens(response.data ?? {});
    return response;
  },

  sendSmsCode: (phone: string) =>
    post('发送验证码', '/user/login', { body: { login_type: 'sms-code', phone }, omitAuth: true }),

  async getCaptcha() {
    return parseEnvelope(
      await fetchRawResponse('GET', '/user/captcha', { omitAuth: true }),
      requireObject,
      '获取图片验证码',
    );
  },

  async setPassword(phone: string, newPassword: string, confirmPassword: string) {
    if (!phone || !newPassword || !confirmPassword) {
      throw new ApiException(400, '手机号、新密码与确认密码均为必填');
    }
    if (newPassword !== confirmPassword) throw new ApiException(400, '两次输入的密码不一致');
    return postCredentials('设置密码', '/user/password/set', {
      body: { phone, new_password: newPassword, confirm_password: confirmPassword },
    });
  },

  changePassword: (oldPassword: string, newPassword: string, confirmPassword: string) =>
    postCredentials('修改密码', '/user/password/reset', {
      body: {
        old_password: oldPassword,
        new_password: newPassword,
        confirm_password: confirmPassword,
      },
    }),

  sendForgotPasswordCode: (phone: string, captchaId: string, captchaCode: string) =>
    post('发送验证码', '/user/password/forgot/send-code', {
      body: { phone, captcha_id: captchaId, captcha_code: captchaCode },
      omitAuth: true,
    }),

  async resetForgottenPassword(
    phone: string,
    smsCode: string,
    newPassword: string,
    confirmPassword: string,
  ) {
    if (!phone) throw new ApiException(400, '未能获取到手机号');
    if (!smsCode || !newPassword || !confirmPassword) {
      throw new ApiException(400, '短信验证码与新密码均为必填');
    }
    const body = {
      phone,
      sms_code: smsCode,
      new_password: newPassword,
      confirm_password: confirmPassword,
    };
    return withIdempotencyKey((attempt) =>
      postCredentials('重置密码', '/user/password/forgot/reset', { body: { ...body, attempt } }),
    );
  },

  sendPhoneRebindOriginCode: (originPhone: string) =>
    post('发送原机验证码', '/user/phone/rebind/send-origin-code', {
      body: { origin_phone: originPhone },
    }),

  sendPhoneRebindTargetCode: (originPhone: string, originCode: string, targetPhone: string) =>
    post('发送目标验证码', '/user/phone/rebind/send-target-code', {
      body: { origin_phone: originPhone, origin_code: originCode, target_phone: targetPhone },
    }),

  confirmPhoneRebind: (targetPhone: string, targetCode: string) =>
    withIdempotencyKey((attempt) =>
      postCredentials('确认换绑', '/user/phone/rebind/confirm', {
        body: { target_phone: targetPhone, target_code: targetCode, attempt },
      }),
    ),
};

let idempotencyKey = '';

/**
 * Submits an SMS code, which is valid only once. The random key stays the same until a response
 * arrives, so that the server accepts the code again if its response was lost.
 */
export async function withIdempotencyKey<Result>(
  send: (attempt: string) => Promise<Result>,
): Promise<Result> {
  idempotencyKey ||= randomId();
  const response = await send(idempotencyKey);
  idempotencyKey = '';
  return response;
}

async function post(action: string, path: string, options: Pick<ApiRequest, 'body' | 'omitAuth'>) {
  return parseEnvelope(
    await fetchRawResponse('POST', path, { ...options, retryable: true }),
    () => undefined,
    action,
  ) as ApiResponse<undefined>;
}

/**
 * Changes the password or phone number. The server may replace the tokens, in case an attacker has
 * copied them.
 */
async function postCredentials(action: string, path: string, options: Pick<ApiRequest, 'body'>) {
  const { userId } = session;
  const rawResponse = await fetchRawResponse('POST', path, { ...options, retryable: true });
  const response = parseEnvelope(rawResponse, (data) => data, action);
  // The user may have signed out meanwhile. During the first login with WeChat, there is no user
  // yet.
  const isSameSession = TokenStorage.accessToken && session.userId === userId;
  if (isSameSession && isObject(response.data)) await saveTokens(response.data);
  return response;
}

/** Saves the tokens, which are in `data` itself or in its object `token`. */
async function saveTokens(data: JsonObject) {
  const source = !data.access_token && data.token ? requireObject(data.token) : data;
  const { access_token: accessToken, refresh_token: refreshToken } = source;
  if (typeof accessToken !== 'string' || !accessToken) return;
  if (typeof refreshToken === 'string' && refreshToken) {
    await TokenStorage.saveTokens(accessToken, refreshToken);
  } else {
    await TokenStorage.saveAccessToken(accessToken);
  }
}
