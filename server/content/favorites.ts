import { Hono } from 'hono';
import { now } from '../clock';
import { ApiError } from '../errors';
import { parseId } from '../http/requests';
import type { Services } from '../services';
import { ensureDefaultFolder, requireFolder } from './favorite_folders';
import { requirePublishedPost } from './posts';

const MAX_FAVORITES = 10_000;

/** Routes for saving posts in folders. */
export function favoriteRoutes({ database, auth }: Services) {
  const routes = new Hono();

  routes.post('/posts/:id/favorite', async (c) => {
    const { user } = await auth.requireSession(c);
    const postId = c.req.param('id');
    await requirePublishedPost(database, postId);
    const { count } = await database
      .selectFrom('favorites')
      .where('user_id', '=', user.id)
      .select(({ fn }) => fn.countAll<number>().as('count'))
      .executeTakeFirstOrThrow();
    if (count >= MAX_FAVORITES) {
      throw new ApiError(400, `最多收藏 ${MAX_FAVORITES} 篇，请先取消一些`);
    }
    const sent = c.req.query('folder_id');
    const folder = sent
      ? await requireFolder(database, user.id, sent)
      : await ensureDefaultFolder(database, user.id);
    await database
      .insertInto('favorites')
      .values({ folder_id: folder.id, post_id: postId, user_id: user.id, created_at: now() })
      .onConflict((conflict) => conflict.doNothing())
      .execute();
    return c.json({ folder_id: String(folder.id) });
  });

  routes.delete('/posts/:id/favorite', async (c) => {
    const { user } = await auth.requireSession(c);
    const folder = c.req.query('folder_id');
    await database
      .deleteFrom('favorites')
      .where('post_id', '=', c.req.param('id'))
      .where('user_id', '=', user.id)
      .$if(!!folder, (favorites) => favorites.where('folder_id', '=', parseId(folder)))
      .execute();
    return c.json({});
  });

  routes.get('/posts/:id/favorite/status', async (c) => {
    const { user } = await auth.requireSession(c);
    const favorites = await database
      .selectFrom('favorites')
      .where('post_id', '=', c.req.param('id'))
      .where('user_id', '=', user.id)
      .select('folder_id')
      .orderBy('folder_id')
      .execute();
    return c.json({
      is_favorited: favorites.length > 0,
      folder_ids: favorites.map(({ folder_id }) => String(folder_id)),
    });
  });

  return routes;
}
