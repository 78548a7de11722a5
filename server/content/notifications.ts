import { Hono } from 'hono';
import { sql } from 'kysely';
import { now } from '../clock';
import { updateInBatches } from '../database/batched_writes';
import { parseId } from '../http/requests';
import type { Services } from '../services';
import { communityResponse, requireActor } from './community_envelope';
import { isFollowing } from './follows';
import { requirePublishedPost } from './posts';
import { integerQuery, toIsoTime } from './route_helpers';

/** Routes for notifications about likes, favorites and followers. */
export function notificationRoutes({ database, auth }: Services) {
  const routes = new Hono();

  routes.get('/notifications', async (c) => {
    const { id } = await requireActor(auth, c, 'userId');
    const size = integerQuery(c, 'size', 20, 100);
    const received = database
      .selectFrom('notifications')
      .innerJoin('users', 'users.id', 'sender_id')
      .leftJoin('posts', 'posts.id', 'post_id')
      .where('user_id', '=', id)
      .orderBy('notifications.created_at', 'desc')
      .orderBy('notifications.id', 'desc')
      .limit(size)
      .offset(size * integerQuery(c, 'page', 0, 100))
      .select(['notifications.id', 'type', 'sender_id', 'nickname', 'post_id', 'title', 'read_at'])
      .select('notifications.created_at');
    // The same number of each type: otherwise likes would hide a new follower.
    const queries = (Object.keys(TITLES) as NotificationType[]).map((type) =>
      received.where('type', '=', type).execute(),
    );
    const rows = (await Promise.all(queries))
      .flat()
      .sort((a, b) => b.created_at - a.created_at || b.id - a.id);
    const notifications = rows.map((row) => ({
      notificationId: String(row.id),
      type: row.type,
      title: TITLES[row.type],
      content: `${row.nickname ?? '有人'}${ACTIONS[row.type]}${row.title ? `“${row.title}”` : ''}`,
      isRead: row.read_at === null ? 0 : 1,
      createTime: toIsoTime(row.created_at),
      senderId: String(row.sender_id),
      relatedId: row.post_id,
    }));
    return communityResponse(c, { notifications });
  });

  routes.put('/notifications/read-all', async (c) => {
    const { id } = await requireActor(auth, c, 'userId');
    const unread = sql<boolean>`user_id = ${id} AND read_at IS NULL`;
    await updateInBatches(database, 'notifications', unread, sql`read_at = ${now()}`);
    return communityResponse(c, true);
  });

  routes.put('/notifications/:nid/read', async (c) => {
    const { id } = await requireActor(auth, c, 'userId');
    const { numUpdatedRows } = await database
      .updateTable('notifications')
      .set({ read_at: now() })
      .where('id', '=', parseId(c.req.param('nid')))
      .where('user_id', '=', id)
      .executeTakeFirst();
    return communityResponse(c, numUpdatedRows > 0);
  });

  /** Notifies a user once of the same event. Callers check that it happened. */
  async function notify(
    type: NotificationType,
    sender: number,
    recipient: number,
    postId?: string,
  ) {
    if (recipient === sender) return false;
    await database
      .insertInto('notifications')
      .values({ user_id: recipient, type, sender_id: sender, post_id: postId, created_at: now() })
      .onConflict((conflict) => conflict.doNothing())
      .execute();
    return true;
  }

  routes.post('/notifications/follow', async (c) => {
    const sender = await requireActor(auth, c, 'senderId');
    const followed = parseId(c.req.query('userId'));
    if (!(await isFollowing(database, sender.id, followed))) return communityResponse(c, false);
    return communityResponse(c, await notify('follow', sender.id, followed));
  });

  routes.post('/notifications/:type{like|favorite}', async (c) => {
    const sender = await requireActor(auth, c, 'senderId');
    const type = c.req.param('type') as 'like' | 'favorite';
    const postId = c.req.query('postId') ?? '';
    const { author_id } = await requirePublishedPost(database, postId);
    const interaction = await database
      .selectFrom(type === 'like' ? 'post_likes' : 'favorites')
      .where('post_id', '=', postId)
      .where('user_id', '=', sender.id)
      .select('post_id')
      .executeTakeFirst();
    if (!interaction) return communityResponse(c, false);
    return communityResponse(c, await notify(type, sender.id, author_id, postId));
  });

  return routes;
}

type NotificationType = 'like' | 'favorite' | 'follow';
const TITLES = { like: '收到新的点赞', favorite: '帖子被收藏', follow: '新增粉丝' };
const ACTIONS = { like: '赞了您的帖子', favorite: '收藏了您的帖子', follow: '关注了您' };
