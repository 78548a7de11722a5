import { isObject, type JsonObject } from '../json';

/** An error reported by the back end, or by a check before anything was sent. */
export class ApiException extends Error {
  constructor(
    readonly code: number,
    message: string,
    /** Body of the response with the error. */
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
 * Whether the server reports that something doesn't exist, or not any more. A faulty proxy responds
 * with 404 to everything, but not in the server's format.
 */
export const isNotFoundError = (error: unknown) =>
  error instanceof ApiException && error.code === 404 && isObject(error.body);

/** Envelope of every response: a result code, a message and optional data. */
export class ApiResponse<T> {
  constructor(
    readonly code: number,
    readonly message: string,
    readonly data?: T,
  ) {}

  get isSuccess() {
    return [0, 1, 200, 201].includes(this.code);
  }

  static fromJson<T>(body: JsonObject, parse: (data: unknown) => T): ApiResponse<T> {
    const mockError = body.apifoxError;
    if (isObject(mockError)) {
      return new ApiResponse<T>(
        codeOf(mockError.code),
        String(mockError.message ?? 'Apifox mock error'),
      );
    }
    const { code, msg, message, data } = body;
    return new ApiResponse(
      codeOf(code),
      String(msg ?? message ?? ''),
      isNullish(data) ? undefined : parse(data),
    );
  }
}

const isNullish = (value: unknown) => value === undefined || value === null;

function codeOf(value: unknown): number {
  const text = String(value ?? '').trim();
  return /^[+-]?\d+$/.test(text) ? Number(text) : 500;
}
