import { Hono } from 'hono';
import { parseId } from '../http/requests';
import type { Services } from '../services';
import { communityResponse } from './community_envelope';
import { loadPostPage, loadPosts, publishedPosts } from './post_queries';
import { integerQuery } from './route_helpers';
import { searchPosts } from './search_index';

/** Routes for finding posts by their words and by their author. */
export function searchRoutes({ database, auth }: Services) {
  const routes = new Hono();

  routes.get('/posts/search', async (c) => {
    const { user } = await auth.requireSession(c);
    const page = integerQuery(c, 'page', 0, 20);
    const size = integerQuery(c, 'size', 20, 50) || 20;
    const found = await searchPosts(
      database,
      c.req.query('keyword') ?? '',
      (page + 1) * size + 1,
      String(user.id),
    );
    const shown = found.slice(page * size, (page + 1) * size);
    const posts = publishedPosts(database).where('number', 'in', shown);
    // The search sorts by number, which a post gets when it is written; it may have been published
    // much later.
    const rows = shown.length
      ? await posts.orderBy('published_at', 'desc').orderBy('id', 'desc').execute()
      : [];
    const ids = rows.map(({ id }) => id);
    // Counting all results would take longer than showing the first ones.
    const pagination = { currentPage: page, totalPages: Math.ceil(found.length / size) };
    return communityResponse(c, { posts: await loadPosts(database, ids, user.id), pagination });
  });

  routes.get('/posts/user/:uid', async (c) => {
    const { user } = await auth.requireSession(c);
    const listing = publishedPosts(database).where('author_id', '=', parseId(c.req.param('uid')));
    const size = integerQuery(c, 'size', 20, 50);
    const page = { limit: size, offset: size * integerQuery(c, 'page', 0, 1000) };
    const { items } = await loadPostPage(database, listing, page, user.id);
    const posts = items.map((post) => ({
      ...post,
      postId: post.id,
      coverFileName: post.cover_url,
      publishedAt: post.published_at,
      likeCount: post.likes,
      popularityCount: post.views,
      author: { ...post.author, userId: post.author.id },
    }));
    return communityResponse(c, { posts });
  });

  return routes;
}
