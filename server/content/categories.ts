import { Hono } from 'hono';
import { builtInBackendCategories } from '../../src/community/content/category';
import { ApiError } from '../errors';
import type { Services } from '../services';

export const categoryNames = new Map(builtInBackendCategories.map(({ id, name }) => [id, name]));

export function categoryRoutes({ auth }: Services) {
  const routes = new Hono();
  const items = builtInBackendCategories.map(({ id, name }) => ({
    id,
    name,
    sort_order: id,
    is_active: true,
  }));
  routes.get('/categories', async (c) => {
    await auth.requireSession(c);
    return c.json({ items });
  });
  return routes;
}

/** Returns the category of a post, which is the first one sent, or undefined if none was sent. */
export function readCategoryId(sent: unknown): number | undefined {
  if (sent === undefined) return undefined;
  const [id] = Array.isArray(sent) ? sent : [];
  if (!categoryNames.has(id)) throw new ApiError(400, '参数错误或分类不存在');
  return id;
}
