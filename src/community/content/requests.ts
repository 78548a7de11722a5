import { config } from '../../app/config';
import type { ApiRequest } from '../../app/net/api_request';

// Requests for content. Paths are relative to `/content`.

export const getRequest = (path: string, query?: ApiRequest['query']): ApiRequest => ({
  method: 'GET',
  path: `/content${path}`,
  query,
});
export const postRequest = (path: string, body?: object): ApiRequest => ({
  method: 'POST',
  path: `/content${path}`,
  body,
});
/** For requests that set a state, such as a like, and can be repeated. */
export const idempotentPostRequest = (path: string, body?: object): ApiRequest => ({
  ...postRequest(path, body),
  retryable: true,
});
export const deleteRequest = (path: string): ApiRequest => ({ method: 'DELETE', path: `/content${path}` });
export const fileRequest = (path: string): ApiRequest => ({
  method: 'GET',
  base: config.assetBase,
  path: `/content/content${path}`,
});
