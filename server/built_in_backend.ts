import { Hono } from 'hono';
import { accountRoutes } from './accounts/accounts';
import { avatarRoutes } from './accounts/avatars';
import { credentialRoutes } from './accounts/credentials';
import { wechatBindingRoutes } from './accounts/wechat';
import { followRoutes } from './content/follows';
import { notificationRoutes } from './content/notifications';
import { contentRoutes } from './content/routes';
import { searchRoutes } from './content/search';
import { ApiError, toServerError } from './errors';
import { limitBody } from './http/requests';
import { errorResponse } from './http/responses';
import { productRoutes } from './sample_shop/shop';
import type { Services } from './services';

const ROUTES = [
  accountRoutes,
  credentialRoutes,
  wechatBindingRoutes,
  searchRoutes,
  followRoutes,
  notificationRoutes,
  productRoutes,
];

/**
 * Creates the routes of the built-in back end. Every error is a response with status 200 and a code
 * of its own: clients take 404 for a missing path, and 500 for a network error.
 */
export function builtInBackend(services: Services) {
  const routes = new Hono();
  // Before the limit: images and documents are larger than all other bodies.
  routes.route('/', avatarRoutes(services));
  routes.route('/content', contentRoutes(services));
  routes.use(limitBody());
  for (const routesOf of ROUTES) routes.route('/', routesOf(services));
  routes.all('*', (c) => errorResponse(c, new ApiError(400, '暂不支持此操作')));
  routes.onError((error, c) => {
    if (error instanceof ApiError) return errorResponse(c, error);
    const { code, message } = toServerError(c, error);
    return c.json({ code, msg: message }, code);
  });
  return routes;
}
