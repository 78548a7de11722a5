import { isObject } from '../../app/json';
import { textOf } from '../../app/json_values';
import { ApiClient } from '../../app/net/api_client';
import type { ApiRequest } from '../../app/net/api_request';
import { ApiException, ApiResponse } from '../../app/net/api_response';

/** User messages by HTTP status. `USE_SERVER_MESSAGE` selects the one in the response. */
type ErrorMessages = Record<number, string>;
export const USE_SERVER_MESSAGE = '';

const NO_CONTENT = 204;
const DEFAULT_MESSAGES = { 401: '未登录，请先登录' };

/** Returns the response body. On failure, throws an `ApiException` that names the action. */
export async function sendContentRequest(
  action: string,
  request: ApiRequest,
  messages: ErrorMessages = {},
): Promise<unknown> {
  const { status, body } = await ApiClient.shared.send(request);
  if (status === 200 || status === NO_CONTENT) return body;
  const allMessages: ErrorMessages = { ...DEFAULT_MESSAGES, ...messages };
  const serverMessage =
    allMessages[status] === USE_SERVER_MESSAGE && isObject(body)
      ? textOf(body.message ?? body.msg)
      : undefined;
  throw new ApiException(status, serverMessage || allMessages[status] || `${action}失败`, body);
}

/**
 * Like `sendContentRequest`, for search and follows, whose responses may have a code of their own.
 */
export async function sendCommunityRequest(action: string, request: ApiRequest): Promise<unknown> {
  const { status, body } = await ApiClient.shared.send(request);
  if (!isObject(body)) throw new ApiException(status, `${action}失败：服务返回异常`);
  const { code, message, data, isSuccess } = ApiResponse.fromJson(
    { ...body, code: body.code ?? status },
    (data) => data,
  );
  if (!isSuccess) throw new ApiException(code, message || `${action}失败`);
  return data;
}
