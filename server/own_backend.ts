import { Hono } from 'hono';
import { accountRoutes } from './backend/accounts';
import { avatarRoutes } from './backend/avatars';
import { credentialRoutes } from './backend/credentials';
import type { BackendParts } from './backend/parts';
import { failureOf, limitBody, Refusal, refuse } from './backend/reply';
import { shopRoutes } from './backend/shop';
import { wechatRoutes } from './backend/wechat';
import { contentRoutes } from './content/content';
import { followRoutes } from './content/follows';
import { notificationRoutes } from './content/notifications';
import { searchRoutes } from './content/search';

/**
 * Stands in for the back end. Every refusal is a reply with status 200 and a code of its own: clients take 404 for a
 * missing path, and 500 for a network fault.
 */
export function ownBackend(parts: BackendParts) {
  const routes = new Hono();
  routes.route('/', avatarRoutes(parts)); // before the limit: pictures and documents are larger than all else
  routes.route('/content', contentRoutes(parts));
  routes.use(limitBody());
  const accounts = [accountRoutes, credentialRoutes, wechatRoutes, shopRoutes];
  for (const routesOf of [...accounts, searchRoutes, followRoutes, notificationRoutes])
    routes.route('/', routesOf(parts));
  routes.all('*', (c) => refuse(c, new Refusal(400, '暂不支持此操作')));
  routes.onError((error, c) => {
    if (error instanceof Refusal) return refuse(c, error);
    const { code, message } = failureOf(c, error);
    return c.json({ code, msg: message }, code);
  });
  return routes;
}
