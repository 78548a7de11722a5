import type { Context } from 'hono';
import { routePath } from 'hono/route';
import { describeError, log } from './log';

/**
 * Rejects a request. The client gets a response with this code, and shows a message for it. The
 * `onError` of the back end and of the AI consultant send it: thrown by a route of `application.ts`
 * itself, it becomes a bare 500.
 */
export class ApiError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }
}

export const DISK_FULL_MESSAGE = '服务器空间已满，暂时不能保存';
const DISK_FULL_CODES = ['SQLITE_FULL', 'ENOSPC', '53100'];

/**
 * Logs an unexpected error and returns the response for it. The log has the pattern of the route
 * instead of the URL, which can contain names of private files and upload keys.
 */
export function toServerError(c: Context, error: Error & { code?: unknown }) {
  const isAborted = error.message === 'aborted'; // the client disconnected while sending
  // Errors of the database, the disk or the network need no stack trace.
  const reason = error.code ? describeError(error) : error.stack;
  if (!isAborted) log(`${c.req.method} ${routePath(c)}: ${reason}`);
  return DISK_FULL_CODES.includes(String(error.code))
    ? ({ code: 507, message: DISK_FULL_MESSAGE } as const)
    : ({ code: 500, message: '服务器错误，请稍后再试' } as const);
}
