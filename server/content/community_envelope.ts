import type { Context } from 'hono';
import type { Authentication } from '../accounts/authentication';
import { ApiError } from '../errors';

// Shared by search, follows and notifications: they respond in the envelope of the community's own
// service.

export const communityResponse = (c: Context, data: unknown) =>
  c.json({ code: 200, message: '成功', data }, 200, { 'Cache-Control': 'no-store' });

/** Returns the signed-in user. Throws if the request names another one. */
export async function requireActor(
  auth: Authentication,
  c: Context,
  name: 'userId' | 'followerId' | 'senderId',
) {
  const { user } = await auth.requireSession(c);
  const named = c.req.query(name);
  if (named !== undefined && named !== String(user.id)) {
    throw new ApiError(403, '没有权限执行此操作');
  }
  return user;
}
