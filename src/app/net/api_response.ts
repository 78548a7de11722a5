import { isObject, type JsonObject } from '../json';

/** The code of a refusal to somebody who has to sign in again. */
export const SESSION_EXPIRED = 4003;

/** A refusal by the back end, or by a check before anything was sent. */
export class ApiException extends Error {
  constructor(
    readonly code: number,
    message: string,
    /** What the refusal came with. */
    readonly body?: unknown,
  ) {
    super(message);
    this.name = 'ApiException';
  }

  override toString() {
    return `ApiException(code: ${this.code}, message: ${this.message})`;
  }
}

/**
 * Whether the server says that something doesn't exist, or not any more. A proxy at fault says the same of everything,
 * but not in the server's form.
 */
export const isNotFoundError = (error: unknown) =>
  error instanceof ApiException && error.code === 404 && isObject(error.body);

/** The envelope of every reply: a result code, a message and perhaps data. */
export class ApiResponse<T> {
  constructor(
    readonly code: number,
    readonly message: string,
    readonly data?: T,
  ) {}

  get isSuccess() {
    return [0, 1, 200, 201].includes(this.code);
  }

  static fromJson<T>(body: JsonObject, read: (data: unknown) => T): ApiResponse<T> {
    const mockError = body.apifoxError;
    if (isObject(mockError)) {
      return new ApiResponse<T>(codeOf(mockError.code), String(mockError.message ?? 'Apifox mock error'));
    }
    const { code, msg, message, data } = body;
    return new ApiResponse(codeOf(code), String(msg ?? message ?? ''), isNullish(data) ? undefined : read(data));
  }
}

const isNullish = (value: unknown) => value === undefined || value === null;

function codeOf(value: unknown): number {
  const text = String(value ?? '').trim();
  return /^[+-]?\d+$/.test(text) ? Number(text) : 500;
}
