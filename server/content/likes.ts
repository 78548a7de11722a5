import { Hono } from 'hono';
import { present } from '../clock';
import { demandPublished } from './posts';
import type { ContentParts } from './requests';

/** Likes of posts. */
export function likeRoutes({ database, visitors }: ContentParts) {
  const routes = new Hono();

  routes.post('/posts/:id/like', async (c) => {
    const { user } = await visitors.signedIn(c);
    const postId = c.req.param('id');
    await demandPublished(database, postId);
    await database
      .insertInto('post_likes')
      .values({ post_id: postId, user_id: user.id, created_at: present() })
      .onConflict((liked) => liked.doNothing())
      .execute();
    return c.json({ has_liked: true });
  });

  routes.delete('/posts/:id/like', async (c) => {
    const { user } = await visitors.signedIn(c);
    const postId = c.req.param('id');
    await database.deleteFrom('post_likes').where('post_id', '=', postId).where('user_id', '=', user.id).execute();
    return c.json({ has_liked: false });
  });

  return routes;
}
