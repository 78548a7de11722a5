import type { Context, MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { isObject, type JsonObject } from '../../src/app/json';
import { ApiError } from '../errors';
import { yieldToRequests } from '../limits/fair_queue';
import { isCheapToParse, parseJson } from './safe_json';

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
  // Checking for a body takes time.
  return (c, next) => (c.req.method === 'GET' ? next() : limit(c, next));
}

/**
 * Parses the JSON body of a request, with at most `maxValues` values. Yields between the steps if
 * it is long.
 */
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

/**
 * Whether a text has no visible characters. Some characters have no glyph, and one braille pattern
 * has no dots.
 */
export const isBlank = (text: string) =>
  !/[^\p{Z}\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}\u2800]/u.test(text);

/** Whether a text has more than `max` characters. Doesn't count them if it is far longer. */
export const isLongerThan = (max: number, text: string) =>
  text.length > 2 * max || [...text].length > max;

/** Returns the id in a URL, or one that doesn't exist if it is invalid. */
export const parseId = (text = '') => (/^\d{1,15}$/.test(text) ? Number(text) : -1);

export function readPhone(body: JsonObject, key = 'phone'): string {
  const phone = readString(body, key) ?? '';
  if (!/^\d{11}$/.test(phone)) throw new ApiError(400, '手机号格式不正确');
  return phone;
}
