import { FormatError, isObject, type JsonObject } from '../json';
import { ApiClient } from './api_client';
import type { ApiRequest, RawResponse } from './api_request';
import { ApiException, ApiResponse } from './api_response';

type Options = Omit<ApiRequest, 'method' | 'path'>;

/** Asks the paths in turn until the back end knows one. A text stands for itself and for the same below "/api". */
export async function callEndpoint(
  method: ApiRequest['method'],
  paths: string | string[],
  options: Options = {},
): Promise<RawResponse> {
  const [first, ...fallbacks] = typeof paths === 'string' ? [paths, `/api${paths}`] : paths;
  let reply = await ApiClient.shared.send({ ...options, method, path: first });
  for (const path of fallbacks) {
    if (!isEndpointVariantMissing(reply)) break;
    reply = await ApiClient.shared.send({ ...options, method, path });
  }
  return reply;
}

const isEndpointVariantMissing = ({ status, body }: RawResponse) =>
  status === 404 || (isObject(body) && 'apifoxError' in body);

/**
 * Reads the envelope of a reply. A refusal becomes an `ApiException`. So does a body that is no envelope when
 * `step` names what failed; else it is a `FormatError`.
 */
export function readEnvelope<T>(
  { status, body }: RawResponse,
  read: (data: unknown) => T,
  step?: string,
): ApiResponse<T> {
  if (!isObject(body)) {
    if (!step) throw new FormatError('Unexpected reply format');
    throw new ApiException(status, `${step}失败：服务返回异常(${kindOf(body)})`);
  }
  const response = ApiResponse.fromJson(body, read);
  if (response.isSuccess) return response;
  throw new ApiException(response.code, response.message);
}

const kindOf = (body: unknown) => {
  if (body === undefined || body === null) return 'Null';
  if (Array.isArray(body)) return 'List';
  return { string: 'String', number: 'int', boolean: 'bool' }[typeof body as string] ?? 'Object';
};

/** Replies tell of a user directly in their data, or under a key of it. */
export function unwrapProfile(reply: RawResponse): RawResponse {
  const { body } = reply;
  if (!isObject(body) || !isObject(body.data)) return reply;
  const data: JsonObject = body.data;
  return { ...reply, body: { ...body, data: data.user_profile ?? data.profile ?? data } };
}
