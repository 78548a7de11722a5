import type { Context, MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { routePath } from 'hono/route';
import { isObject, type JsonObject } from '../src/app/json';
import { yieldToRequests } from './limits/fair_queue';
import { describeError, log } from './log';
import { isCheapToParse, parseJson } from './safe_json';

/**
 * Rejects a request. The client gets a response with this code, and shows a message for it. The `onError` of the back end
 * and of the AI consultant send it: thrown by a route of `application.ts` itself, it becomes a bare 500.
 */
export class ApiError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }
}

/** Enough for everything except texts, files and conversations. */
const MAX_BODY_BYTES = 64_000;

/** Rejects requests with a body of more than `maxSize` bytes. */
export function limitBody(maxSize = MAX_BODY_BYTES, message = '提交的内容过大'): MiddlewareHandler {
  const limit = bodyLimit({
    maxSize,
    onError: () => {
      throw new ApiError(413, message);
    },
  });
  return (c, next) => (c.req.method === 'GET' ? next() : limit(c, next)); // checking for a body takes time
}

const NO_STORE = { 'Cache-Control': 'no-store' };

export const successResponse = (c: Context, data?: unknown, msg = '成功') =>
  c.json({ code: 0, msg, data }, 200, NO_STORE);

/** Returns an error with HTTP status 200: clients read its code from the body. */
export const errorResponse = (c: Context, { code, message }: ApiError) => c.json({ code, msg: message }, 200, NO_STORE);

export const DISK_FULL_MESSAGE = '服务器空间已满，暂时不能保存';
const DISK_FULL_CODES = ['SQLITE_FULL', 'ENOSPC', '53100'];

/**
 * Logs an unexpected error and returns the response for it. The log has the pattern of the route instead of the URL,
 * which can contain names of private files and upload keys.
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

/** Parses the JSON body of a request, with at most `maxValues` values. Yields between the steps if it is long. */
export async function readBody(c: Context, maxValues?: number): Promise<JsonObject> {
  const bytes = await c.req.arrayBuffer();
  const pause = () => yieldToRequests(c.req.header('Authorization') ?? '', bytes.byteLength);
  await pause();
  const json = new TextDecoder().decode(bytes);
  const isReadable = isCheapToParse(json, maxValues);
  await pause();
  const body = isReadable && parseJson(json);
  await pause();
  if (!isObject(body)) throw new ApiError(400, '请求格式不正确');
  return body;
}

/** Returns a string of the body, or undefined if it wasn't sent. */
export function readString(body: JsonObject, key: string): string | undefined {
  const value = body[key];
  if (value === undefined || value === null || typeof value === 'string') return value ?? undefined;
  throw new ApiError(400, `请求格式不正确：${key}`);
}

/** Whether a text has no visible characters. Some characters have no glyph, and one braille pattern has no dots. */
export const isBlank = (text: string) => !/[^\p{Z}\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}\u2800]/u.test(text);

/** Whether a text has more than `max` characters. Doesn't count them if it is far longer. */
export const isLongerThan = (max: number, text: string) => text.length > 2 * max || [...text].length > max;

/** Returns the id in a URL, or one that doesn't exist if it is invalid. */
export const parseId = (text = '') => (/^\d{1,15}$/.test(text) ? Number(text) : -1);

export function readPhone(body: JsonObject, key = 'phone'): string {
  const phone = readString(body, key) ?? '';
  if (!/^\d{11}$/.test(phone)) throw new ApiError(400, '手机号格式不正确');
  return phone;
}
