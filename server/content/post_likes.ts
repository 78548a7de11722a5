import { Hono } from 'hono';
import { now } from '../clock';
import type { Services } from '../services';
import { requirePublishedPost } from './posts';

/** Routes for liking posts. */
export function postLikeRoutes({ database, auth }: Services) {
  const routes = new Hono();

  routes.post('/posts/:id/like', async (c) => {
    const { user } = await auth.requireSession(c);
    const postId = c.req.param('id');
    await requirePublishedPost(database, postId);
    await database
      .insertInto('post_likes')
      .values({ post_id: postId, user_id: user.id, created_at: now() })
      .onConflict((conflict) => conflict.doNothing())
      .execute();
    return c.json({ has_liked: true });
  });

  routes.delete('/posts/:id/like', async (c) => {
    const { user } = await auth.requireSession(c);
    const postId = c.req.param('id');
    await database
      .deleteFrom('post_likes')
      .where('post_id', '=', postId)
      .where('user_id', '=', user.id)
      .execute();
    return c.json({ has_liked: false });
  });

  return routes;
}
