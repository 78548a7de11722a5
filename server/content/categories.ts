import { Hono } from 'hono';
import { ownCategories } from '../../src/community/content/category';
import { Refusal } from '../backend/reply';
import type { ContentParts } from './requests';

export const categoryNames = new Map(ownCategories.map(({ id, name }) => [id, name]));

export function categoryRoutes({ visitors }: ContentParts) {
  const routes = new Hono();
  const items = ownCategories.map(({ id, name }) => ({ id, name, sort_order: id, is_active: true }));
  routes.get('/categories', async (c) => {
    await visitors.signedIn(c);
    return c.json({ items });
  });
  return routes;
}

/** The category of a post: the first that is sent. Undefined when nothing is. */
export function categoryIn(sent: unknown): number | undefined {
  if (sent === undefined) return undefined;
  const [id] = Array.isArray(sent) ? sent : [];
  if (!categoryNames.has(id)) throw new Refusal(400, '参数错误或分类不存在');
  return id;
}
