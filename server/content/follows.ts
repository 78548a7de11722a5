import { Hono } from 'hono';
import { now } from '../clock';
import type { Database } from '../database/database';
import { ApiError } from '../errors';
import { parseId } from '../http/requests';
import type { Services } from '../services';
import { communityResponse, requireActor } from './community_envelope';
import { avatarUrl } from './route_helpers';

const MAX_FOLLOWED = 1000;

export function followRoutes({ database, auth }: Services) {
  const routes = new Hono();

  routes.get('/follow/following', async (c) => {
    const { id } = await requireActor(auth, c, 'userId');
    const followed = await database
      .selectFrom('follows')
      .innerJoin('users', 'id', 'followed_id')
      .where('follower_id', '=', id)
      .orderBy('follows.created_at', 'desc')
      .select(['id', 'nickname', 'avatar'])
      .execute();
    const briefs = followed.map(({ id, nickname, avatar }) => ({
      id,
      followedId: String(id),
      followed: { userId: String(id), nickname, avatar: avatarUrl(avatar) },
    }));
    return communityResponse(c, briefs);
  });

  routes.get('/follow/stats', async (c) => {
    await auth.requireSession(c);
    const userId = parseId(c.req.query('userId'));
    const followingCount = await countFollows('follower_id', userId);
    const followersCount = await countFollows('followed_id', userId);
    return communityResponse(c, { followingCount, followersCount });
  });

  async function countFollows(column: 'follower_id' | 'followed_id', userId: number) {
    const { count } = await database
      .selectFrom('follows')
      .where(column, '=', userId)
      .select(({ fn }) => fn.countAll<number>().as('count'))
      .executeTakeFirstOrThrow();
    return count;
  }

  routes.get('/follow/check/:uid', async (c) => {
    const { id } = await requireActor(auth, c, 'followerId');
    return communityResponse(c, await isFollowing(database, id, parseId(c.req.param('uid'))));
  });

  routes.post('/follow/:uid', async (c) => {
    const { id } = await requireActor(auth, c, 'followerId');
    const followed = parseId(c.req.param('uid'));
    if (followed === id) throw new ApiError(400, '不能关注自己');
    const user = await database
      .selectFrom('users')
      .where('id', '=', followed)
      .select('id')
      .executeTakeFirst();
    if (!user) throw new ApiError(404, '用户不存在');
    if ((await countFollows('follower_id', id)) >= MAX_FOLLOWED) {
      throw new ApiError(400, `最多关注 ${MAX_FOLLOWED} 人`);
    }
    await database
      .insertInto('follows')
      .values({ follower_id: id, followed_id: followed, created_at: now() })
      .onConflict((conflict) => conflict.doNothing())
      .execute();
    return communityResponse(c, true);
  });

  routes.delete('/follow/:uid', async (c) => {
    const { id } = await requireActor(auth, c, 'followerId');
    await database
      .deleteFrom('follows')
      .where('follower_id', '=', id)
      .where('followed_id', '=', parseId(c.req.param('uid')))
      .execute();
    return communityResponse(c, true);
  });

  return routes;
}

export async function isFollowing(database: Database, follower: number, followed: number) {
  const follow = await database
    .selectFrom('follows')
    .where('follower_id', '=', follower)
    .where('followed_id', '=', followed)
    .select('followed_id')
    .executeTakeFirst();
  return !!follow;
}
