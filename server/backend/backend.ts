import { Hono } from 'hono';
import type { Surroundings } from '../application';
import { communityRoutes } from '../content/community';
import { contentRoutes } from '../content/content';
import { Counts } from '../counts';
import { accountRoutes } from './accounts';
import { avatarRoutes } from './avatars';
import { credentialRoutes } from './credentials';
import { PasswordCheck } from './passwords';
import { failureOf, limitBody, Refusal, refuse } from './reply';
import { Sessions } from './sessions';
import { shopRoutes } from './shop';
import { SmsCodes } from './sms_codes';
import { Users } from './users';
import { Visitors } from './visitors';
import { wechatRoutes } from './wechat';

export interface BackendParts extends Surroundings {
  users: Users;
  sessions: Sessions;
  smsCodes: SmsCodes;
  passwords: PasswordCheck;
  visitors: Visitors;
  counts: Counts;
}

const LONGEST_BODY = 64_000;

export function backendParts(surroundings: Surroundings): BackendParts {
  const { settings, database, print } = surroundings;
  const sessions = new Sessions(database);
  const counts = new Counts(database);
  return {
    ...surroundings,
    sessions,
    users: new Users(database),
    smsCodes: new SmsCodes(database, counts, print),
    passwords: new PasswordCheck(counts),
    counts,
    visitors: new Visitors(sessions, settings.behindProxy ?? false),
  };
}

/**
 * Stands in for the back end. Every refusal is a reply with status 200 and a code of its own: clients take 404 for a
 * missing path, and 500 for a network fault.
 */
export function backend(parts: BackendParts) {
  const routes = new Hono();
  routes.route('/', avatarRoutes(parts)); // before the limit: pictures and documents are larger than all else
  routes.route('/content', contentRoutes(parts));
  const limit = limitBody(LONGEST_BODY);
  routes.use((c, next) => (c.req.method === 'GET' ? next() : limit(c, next)));
  for (const routesOf of [accountRoutes, credentialRoutes, wechatRoutes, shopRoutes, communityRoutes]) {
    routes.route('/', routesOf(parts));
  }
  routes.all('*', (c) => refuse(c, new Refusal(400, '暂不支持此操作')));
  routes.onError((error, c) => {
    if (error instanceof Refusal) return refuse(c, error);
    const { code, message } = failureOf(c, error);
    return c.json({ code, msg: message }, code);
  });
  return routes;
}
