import { config } from '../../app/config';
import type { ApiRequest } from '../../app/net/api_request';

// Requests for content. Paths are relative to `/content`.

export const buildGetRequest = (path: string, query?: ApiRequest['query']): ApiRequest => ({
  method: 'GET',
  path: `/content${path}`,
  query,
});
export const buildPostRequest = (path: string, body?: object): ApiRequest => ({
  method: 'POST',
  path: `/content${path}`,
  body,
});
/** For requests that set a state, such as a like, and can be repeated. */
export const buildIdempotentPostRequest = (path: string, body?: object): ApiRequest => ({
  ...buildPostRequest(path, body),
  retryable: true,
});
export const buildDeleteRequest = (path: string): ApiRequest => ({
  method: 'DELETE',
  path: `/content${path}`,
});
export const buildGetJsonFileRequest = (path: string): ApiRequest => ({
  method: 'GET',
  base: config.assetBase,
  path: `/content/content${path}`,
});
