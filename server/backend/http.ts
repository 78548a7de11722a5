import type { Context, MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { routePath } from 'hono/route';
import { isObject } from '../../src/app/json';
import { yieldToOthers } from '../fair_queue';
import { describeError, log } from '../log';
import { isCheapToParse, parseJson } from '../safe_json';

/**
 * Refuses a request. Reaches the client as a reply with this code, which it turns into a text for the user. That is done
 * by the `onError` of the back end and the consultant: thrown by a route of `application.ts` itself, it is a bare 500.
 */
export class ApiError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }
}

/** Enough for all that isn't a text, a file or a talk. */
const MAX_BODY_BYTES = 64_000;

/** Refuses a request with a body of more than so many bytes. */
export function limitBody(maxSize = MAX_BODY_BYTES, message = '提交的内容过大'): MiddlewareHandler {
  const limit = bodyLimit({
    maxSize,
    onError: () => {
      throw new ApiError(413, message);
    },
  });
  return (c, next) => (c.req.method === 'GET' ? next() : limit(c, next)); // to look for a body takes time
}

const NO_STORE = { 'Cache-Control': 'no-store' };

export const success = (c: Context, data?: unknown, msg = '成功') => c.json({ code: 0, msg, data }, 200, NO_STORE);

export const errorResponse = (c: Context, { code, message }: ApiError) => c.json({ code, msg: message }, 200, NO_STORE);

export const DISK_FULL_MESSAGE = '服务器空间已满，暂时不能保存';
const DISK_FULL_CODES = ['SQLITE_FULL', 'ENOSPC', '53100'];

/**
 * What a request gets that failed for no reason of its own; the log says why. There the address stands as its pattern,
 * since names of private files and rights to upload are nobody's business.
 */
export function toServerError(c: Context, error: Error & { code?: unknown }) {
  const isAborted = error.message === 'aborted'; // the client went away while it was sending
  // What the database, the disk or the network says needs no line of ours.
  const reason = error.code ? describeError(error) : error.stack;
  if (!isAborted) log(`${c.req.method} ${routePath(c)}: ${reason}`);
  return DISK_FULL_CODES.includes(String(error.code))
    ? ({ code: 507, message: DISK_FULL_MESSAGE } as const)
    : ({ code: 500, message: '服务器错误，请稍后再试' } as const);
}

export type Body = Record<string, unknown>;

/** The JSON of a request, which may hold so many values. Where it is long, others get in between the steps. */
export async function readBody(c: Context, maxValues?: number): Promise<Body> {
  const bytes = await c.req.arrayBuffer();
  const pause = () => yieldToOthers(c.req.header('Authorization') ?? '', bytes.byteLength);
  await pause();
  const json = new TextDecoder().decode(bytes);
  const isReadable = isCheapToParse(json, maxValues);
  await pause();
  const body = isReadable && parseJson(json);
  await pause();
  if (!isObject(body)) throw new ApiError(400, '请求格式不正确');
  return body;
}

/** A text of the body; absent when not sent. */
export function textOf(body: Body, key: string): string | undefined {
  const value = body[key];
  if (value === undefined || value === null || typeof value === 'string') return value ?? undefined;
  throw new ApiError(400, `请求格式不正确：${key}`);
}

/** Whether nothing of a text can be seen. Some characters have no shape, and one pattern of braille no dots. */
export const isBlank = (text: string) => !/[^\p{Z}\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}\u2800]/u.test(text);

/** Whether a text has more than so many characters. They aren't counted where it is far longer. */
export const isLongerThan = (max: number, text: string) => text.length > 2 * max || [...text].length > max;

/** The id that an address names; one that nothing has when it is none. */
export const parseId = (text = '') => (/^\d{1,15}$/.test(text) ? Number(text) : -1);

export function phoneOf(body: Body, key = 'phone'): string {
  const phone = textOf(body, key) ?? '';
  if (!/^\d{11}$/.test(phone)) throw new ApiError(400, '手机号格式不正确');
  return phone;
}
