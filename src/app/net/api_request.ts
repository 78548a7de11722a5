export interface ApiRequest {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE';
  /** Appended to the base URL as is. */
  path: string;
  /** Replaces the base URL of the API. */
  base?: string;
  query?: Record<string, string | number>;
  /** Sent as JSON, unless it is a `FormData`. */
  body?: object;
  /** Sends the request without the session's token. */
  omitAuth?: boolean;
  /** Sent instead of the session's token. */
  token?: string;
  /** Leaves out the "/api" at the end of the base URL. */
  omitApiPrefix?: boolean;
  /** How long the server may send nothing, if the default doesn't fit. */
  inactivityTimeoutMs?: number;
  /**
   * Whether the request is repeated when the connection is lost, although the first one may have
   * arrived. Only for requests that may arrive twice. Defaults to true for all methods but POST.
   */
  retryable?: boolean;
  signal?: AbortSignal;
}

/** A response with a status below 500. Its envelope says whether the request succeeded. */
export interface RawResponse {
  status: number;
  body: unknown;
}
