export interface ApiRequest {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE';
  /** Follows the base address as written. */
  path: string;
  /** Another base than that of the API. */
  base?: string;
  query?: Record<string, string | number>;
  /** Sent as JSON, or as the form that it is. */
  body?: object;
  /** Sends the request without the token of the session. */
  omitAuth?: boolean;
  /** Sent in place of the token of the session. */
  token?: string;
  /** Leaves out the "/api" at the end of the base. */
  omitApiPrefix?: boolean;
  /** For how many milliseconds nothing may come from the server, where the usual time does not fit. */
  inactivityTimeoutMs?: number;
  /**
   * Whether it is sent again when the line breaks, though the first one may have arrived: all but a POST, unless this says
   * otherwise. Only for what does the same when it comes twice.
   */
  retryable?: boolean;
  /** Lets the user break it off. */
  signal?: AbortSignal;
}

/** A reply below status 500; its envelope tells whether the step succeeded. */
export interface RawResponse {
  status: number;
  body: unknown;
}
