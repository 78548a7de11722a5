import { isObject } from '../../app/json';
import { ApiClient } from '../../app/net/api_client';
import type { ApiRequest } from '../../app/net/api_request';
import { ApiException, ApiResponse } from '../../app/net/api_response';
import { textOf } from './json_values';

/** What a status means to the user. `SERVER_MESSAGE` stands for the server's own words. */
type ErrorMessages = Record<number, string>;
export const SERVER_MESSAGE = '';

/** Something was done, and there is nothing to tell of it. */
const NO_CONTENT = 204;
const DEFAULT_MESSAGES = { 401: '未登录，请先登录' };

/** The body of an answer. Anything but success becomes an `ApiException` that says which step failed. */
export async function sendRequest(step: string, request: ApiRequest, messages: ErrorMessages = {}): Promise<unknown> {
  const { status, body } = await ApiClient.shared.send(request);
  if (status === 200 || status === NO_CONTENT) return body;
  const allMessages: ErrorMessages = { ...DEFAULT_MESSAGES, ...messages };
  const serverMessage =
    allMessages[status] === SERVER_MESSAGE && isObject(body) ? textOf(body.message ?? body.msg) : undefined;
  throw new ApiException(status, serverMessage || allMessages[status] || `${step}失败`, body);
}

/** Whether what was asked for doesn't exist, or not any more. */
export const isNotFound = (error: unknown): error is ApiException =>
  error instanceof ApiException && error.code === 404;

/** The same for search and follows, whose answers may have a code of their own with the data. */
export async function sendCommunityRequest(step: string, request: ApiRequest): Promise<unknown> {
  const { status, body } = await ApiClient.shared.send(request);
  if (!isObject(body)) throw new ApiException(status, `${step}失败：服务返回异常`);
  const { code, message, data, isSuccess } = ApiResponse.fromJson(
    { ...body, code: body.code ?? status },
    (data) => data,
  );
  if (!isSuccess) throw new ApiException(code, message || `${step}失败`);
  return data;
}
