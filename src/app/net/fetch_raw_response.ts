import { FormatError, isObject, type JsonObject } from '../json';
import { ApiClient } from './api_client';
import type { ApiRequest, RawResponse } from './api_request';
import { ApiException, ApiResponse } from './api_response';

type Options = Omit<ApiRequest, 'method' | 'path'>;

/**
 * Tries the paths in turn until the back end knows one. A single path is also tried below "/api".
 */
export async function fetchRawResponse(
  method: ApiRequest['method'],
  paths: string | string[],
  options: Options = {},
): Promise<RawResponse> {
  const [first, ...fallbacks] = typeof paths === 'string' ? [paths, `/api${paths}`] : paths;
  let response = await ApiClient.shared.send({ ...options, method, path: first });
  for (const path of fallbacks) {
    if (!isEndpointVariantMissing(response)) break;
    response = await ApiClient.shared.send({ ...options, method, path });
  }
  return response;
}

const isEndpointVariantMissing = ({ status, body }: RawResponse) =>
  status === 404 || (isObject(body) && 'apifoxError' in body);

/**
 * Parses the envelope of a response. Throws an `ApiException` if it reports an error. If the body
 * is no envelope, throws an `ApiException` that names the failed `action`, or a `FormatError`
 * without one.
 */
export function parseEnvelope<T>(
  { status, body }: RawResponse,
  parse: (data: unknown) => T,
  action?: string,
): ApiResponse<T> {
  if (!isObject(body)) {
    if (!action) throw new FormatError('Unexpected response format');
    throw new ApiException(status, `${action}失败：服务返回异常(${typeNameOf(body)})`);
  }
  const response = ApiResponse.fromJson(body, parse);
  if (response.isSuccess) return response;
  throw new ApiException(response.code, response.message);
}

const typeNameOf = (body: unknown) => {
  if (body === undefined || body === null) return 'Null';
  if (Array.isArray(body)) return 'List';
  return { string: 'String', number: 'int', boolean: 'bool' }[typeof body as string] ?? 'Object';
};

/** Unwraps a profile that some responses nest under a key of their data. */
export function unwrapProfile(response: RawResponse): RawResponse {
  const { body } = response;
  if (!isObject(body) || !isObject(body.data)) return response;
  const data: JsonObject = body.data;
  return { ...response, body: { ...body, data: data.user_profile ?? data.profile ?? data } };
}
