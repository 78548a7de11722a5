import type { Context } from 'hono';
import type { ApiError } from '../errors';

const NO_STORE = { 'Cache-Control': 'no-store' };

export const successResponse = (c: Context, data?: unknown, msg = '成功') =>
  c.json({ code: 0, msg, data }, 200, NO_STORE);

/** Returns an error with HTTP status 200: clients read its code from the body. */
export const errorResponse = (c: Context, { code, message }: ApiError) =>
  c.json({ code, msg: message }, 200, NO_STORE);
