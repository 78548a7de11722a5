import { type Context, Hono } from 'hono';
import { sql } from 'kysely';
import { numberIn, Refusal } from '../backend/reply';
import { changeRows } from '../remove_rows';
import { demandPublished } from './posts';
import { pageOf, publishedPosts, readPosts } from './read_posts';
import { avatarUrl, type ContentParts, countIn, timeText } from './requests';
import { findPosts } from './search_words';

const LONGEST_KEYWORD = 100;
const MOST_FOLLOWED = 1000;

/** Search, follows and messages, in the envelope of the community's own service. */
export function communityRoutes({ database, visitors }: ContentParts) {
  const routes = new Hono();
  const success = (c: Context, data: unknown) =>
    c.json({ code: 200, message: '成功', data }, 200, { 'Cache-Control': 'no-store' });

  /** The signed-in user; nobody acts in the name of another. */
  async function actor(c: Context, name: 'userId' | 'followerId' | 'senderId') {
    const { user } = await visitors.signedIn(c);
    const named = c.req.query(name);
    if (named !== undefined && named !== String(user.id)) throw new Refusal(403, '没有权限执行此操作');
    return user;
  }

  routes.get('/posts/search', async (c) => {
    const { user } = await visitors.signedIn(c);
    const [page, size] = [countIn(c, 'page', 0, 20), countIn(c, 'size', 20, 50) || 20];
    const keyword = (c.req.query('keyword') ?? '').slice(0, LONGEST_KEYWORD);
    const found = await findPosts(database, keyword, (page + 1) * size + 1);
    const shown = found.slice(page * size, (page + 1) * size);
    const rows = shown.length
      ? await publishedPosts(database).where('number', 'in', shown).orderBy('number', 'desc').execute()
      : [];
    const ids = rows.map(({ id }) => id);
    // Counting every hit would take longer than showing the first ones.
    const pagination = { currentPage: page, totalPages: Math.ceil(found.length / size) };
    return success(c, { posts: await readPosts(database, ids, user.id), pagination });
  });

  routes.get('/posts/user/:uid', async (c) => {
    const { user } = await visitors.signedIn(c);
    const listing = publishedPosts(database).where('author_id', '=', numberIn(c.req.param('uid')));
    const size = countIn(c, 'size', 20, 50);
    const page = { limit: size, offset: size * countIn(c, 'page', 0, 1000) };
    const { items } = await pageOf(database, listing, page, user.id);
    const posts = items.map((post) => ({
      ...post,
      postId: post.id,
      coverFileName: post.cover_url,
      publishedAt: post.published_at,
      likeCount: post.likes,
      popularityCount: post.views,
      author: { ...post.author, userId: post.author.id },
    }));
    return success(c, { posts });
  });

  routes.get('/follow/following', async (c) => {
    const { id } = await actor(c, 'userId');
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
    return success(c, briefs);
  });

  routes.get('/follow/stats', async (c) => {
    await visitors.signedIn(c);
    const userId = numberIn(c.req.query('userId'));
    const [followingCount, followersCount] = [
      await countFollows('follower_id', userId),
      await countFollows('followed_id', userId),
    ];
    return success(c, { followingCount, followersCount });
  });

  async function countFollows(column: 'follower_id' | 'followed_id', userId: number) {
    const rows = database.selectFrom('follows').where(column, '=', userId);
    return (await rows.select(({ fn }) => fn.countAll<number>().as('rows')).executeTakeFirstOrThrow()).rows;
  }

  routes.get('/follow/check/:uid', async (c) => {
    const { id } = await actor(c, 'followerId');
    return success(c, await isFollowing(id, numberIn(c.req.param('uid'))));
  });

  routes.post('/follow/:uid', async (c) => {
    const { id } = await actor(c, 'followerId');
    const followed = numberIn(c.req.param('uid'));
    if (followed === id) throw new Refusal(400, '不能关注自己');
    const user = await database.selectFrom('users').where('id', '=', followed).select('id').executeTakeFirst();
    if (!user) throw new Refusal(404, '用户不存在');
    if ((await countFollows('follower_id', id)) >= MOST_FOLLOWED)
      throw new Refusal(400, `最多关注 ${MOST_FOLLOWED} 人`);
    await database
      .insertInto('follows')
      .values({ follower_id: id, followed_id: followed, created_at: Date.now() })
      .onConflict((known) => known.doNothing())
      .execute();
    return success(c, true);
  });

  routes.delete('/follow/:uid', async (c) => {
    const { id } = await actor(c, 'followerId');
    const follows = database.deleteFrom('follows').where('follower_id', '=', id);
    await follows.where('followed_id', '=', numberIn(c.req.param('uid'))).execute();
    return success(c, true);
  });

  async function isFollowing(follower: number, followed: number) {
    const row = database.selectFrom('follows').where('follower_id', '=', follower).where('followed_id', '=', followed);
    return !!(await row.select('followed_id').executeTakeFirst());
  }

  routes.get('/notifications', async (c) => {
    const { id } = await actor(c, 'userId');
    const size = countIn(c, 'size', 20, 100);
    const messages = database
      .selectFrom('notifications')
      .innerJoin('users', 'users.id', 'sender_id')
      .leftJoin('posts', 'posts.id', 'post_id')
      .where('user_id', '=', id)
      .orderBy('notifications.created_at', 'desc')
      .orderBy('notifications.id', 'desc')
      .limit(size)
      .offset(size * countIn(c, 'page', 0, 100))
      .select(['notifications.id', 'type', 'sender_id', 'nickname', 'post_id', 'title', 'read_at'])
      .select('notifications.created_at');
    // As many of each kind: else a new follower would be lost among likes.
    const kinds = (Object.keys(TITLES) as MessageKind[]).map((kind) => messages.where('type', '=', kind).execute());
    const rows = (await Promise.all(kinds)).flat().sort((a, b) => b.created_at - a.created_at || b.id - a.id);
    const notifications = rows.map((row) => ({
      notificationId: String(row.id),
      type: row.type,
      title: TITLES[row.type],
      content: `${row.nickname ?? '有人'}${DEEDS[row.type]}${row.title ? `“${row.title}”` : ''}`,
      isRead: row.read_at === null ? 0 : 1,
      createTime: timeText(row.created_at),
      senderId: String(row.sender_id),
      relatedId: row.post_id,
    }));
    return success(c, { notifications });
  });

  routes.put('/notifications/read-all', async (c) => {
    const { id } = await actor(c, 'userId');
    const unread = sql<boolean>`user_id = ${id} AND read_at IS NULL`;
    await changeRows(database, 'notifications', 'id', unread, sql`read_at = ${Date.now()}`);
    return success(c, true);
  });

  routes.put('/notifications/:nid/read', async (c) => {
    const { id } = await actor(c, 'userId');
    const own = database.updateTable('notifications').where('user_id', '=', id);
    const { numUpdatedRows } = await own
      .where('id', '=', numberIn(c.req.param('nid')))
      .set({ read_at: Date.now() })
      .executeTakeFirst();
    return success(c, numUpdatedRows > 0);
  });

  /** Nobody is told of what didn't happen, nor twice of the same. */
  async function notify(type: MessageKind, sender: number, recipient: number, postId?: string) {
    if (recipient === sender) return false;
    await database
      .insertInto('notifications')
      .values({ user_id: recipient, type, sender_id: sender, post_id: postId, created_at: Date.now() })
      .onConflict((known) => known.doNothing())
      .execute();
    return true;
  }

  routes.post('/notifications/follow', async (c) => {
    const sender = await actor(c, 'senderId');
    const followed = numberIn(c.req.query('userId'));
    return success(c, (await isFollowing(sender.id, followed)) && (await notify('follow', sender.id, followed)));
  });

  routes.post('/notifications/:type{like|favorite}', async (c) => {
    const sender = await actor(c, 'senderId');
    const type = c.req.param('type') as 'like' | 'favorite';
    const postId = c.req.query('postId') ?? '';
    const { author_id } = await demandPublished(database, postId);
    const deeds = database.selectFrom(type === 'like' ? 'post_likes' : 'favorites').where('post_id', '=', postId);
    const deed = await deeds.where('user_id', '=', sender.id).select('post_id').executeTakeFirst();
    return success(c, !!deed && (await notify(type, sender.id, author_id, postId)));
  });

  return routes;
}

type MessageKind = 'like' | 'favorite' | 'follow';
const TITLES = { like: '收到新的点赞', favorite: '帖子被收藏', follow: '新增粉丝' };
const DEEDS = { like: '赞了您的帖子', favorite: '收藏了你的帖子', follow: '关注了你' };
