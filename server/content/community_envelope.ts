import type { Context } from 'hono';
import { Refusal } from '../backend/reply';
import type { Visitors } from '../backend/visitors';

// What search, follows and messages share: they answer in the envelope of the community's own service.

export const success = (c: Context, data: unknown) =>
  c.json({ code: 200, message: '成功', data }, 200, { 'Cache-Control': 'no-store' });

/** The signed-in user; nobody acts in the name of another. */
export async function actorOf(visitors: Visitors, c: Context, name: 'userId' | 'followerId' | 'senderId') {
  const { user } = await visitors.signedIn(c);
  const named = c.req.query(name);
  if (named !== undefined && named !== String(user.id)) throw new Refusal(403, '没有权限执行此操作');
  return user;
}
