import { Hono } from 'hono';
import { numberIn, Refusal } from '../backend/reply';
import { present } from '../clock';
import { defaultFolder, ownFolder } from './favorite_folders';
import { demandPublished } from './posts';
import type { ContentParts } from './requests';

const MOST_FAVORITES = 10_000;

/** The posts that users keep, in folders. */
export function favoriteRoutes({ database, visitors }: ContentParts) {
  const routes = new Hono();

  routes.post('/posts/:id/favorite', async (c) => {
    const { user } = await visitors.signedIn(c);
    const postId = c.req.param('id');
    await demandPublished(database, postId);
    const { kept } = await database
      .selectFrom('favorites')
      .where('user_id', '=', user.id)
      .select(({ fn }) => fn.countAll<number>().as('kept'))
      .executeTakeFirstOrThrow();
    if (kept >= MOST_FAVORITES) throw new Refusal(400, `最多收藏 ${MOST_FAVORITES} 篇，请先取消一些`);
    const sent = c.req.query('folder_id');
    const folder = sent ? await ownFolder(database, user.id, sent) : await defaultFolder(database, user.id);
    await database
      .insertInto('favorites')
      .values({ folder_id: folder.id, post_id: postId, user_id: user.id, created_at: present() })
      .onConflict((kept) => kept.doNothing())
      .execute();
    return c.json({ folder_id: String(folder.id) });
  });

  routes.delete('/posts/:id/favorite', async (c) => {
    const { user } = await visitors.signedIn(c);
    const folder = c.req.query('folder_id');
    const kept = database
      .deleteFrom('favorites')
      .where('post_id', '=', c.req.param('id'))
      .where('user_id', '=', user.id);
    await (folder ? kept.where('folder_id', '=', numberIn(folder)) : kept).execute();
    return c.json({});
  });

  routes.get('/posts/:id/favorite/status', async (c) => {
    const { user } = await visitors.signedIn(c);
    const kept = await database
      .selectFrom('favorites')
      .where('post_id', '=', c.req.param('id'))
      .where('user_id', '=', user.id)
      .select('folder_id')
      .orderBy('folder_id')
      .execute();
    return c.json({ is_favorited: kept.length > 0, folder_ids: kept.map(({ folder_id }) => String(folder_id)) });
  });

  return routes;
}
