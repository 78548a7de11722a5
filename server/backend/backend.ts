import { type Context, Hono } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import type { Surroundings } from '../application';
import { accountRoutes } from './accounts';
import { Refusal, refuse } from './reply';
import { Sessions } from './sessions';
import { SmsCodes } from './sms_codes';
import { Users } from './users';
import { Visitors } from './visitors';

export interface BackendParts {
  users: Users;
  sessions: Sessions;
  smsCodes: SmsCodes;
  visitors: Visitors;
}

const LONGEST_BODY = 64_000;

/**
 * Stands in for the back end. Every refusal is a reply with status 200 and a code of its own: clients take 404 for a
 * missing path, and 500 for a network fault.
 */
export function backend({ settings, database, print }: Surroundings) {
  const [users, sessions] = [new Users(database), new Sessions(database)];
  const visitors = new Visitors(sessions, settings.behindProxy ?? false);
  const routes = new Hono();
  const limit = bodyLimit({ maxSize: LONGEST_BODY, onError: tooLarge });
  routes.use((c, next) => (c.req.method === 'GET' ? next() : limit(c, next)));
  routes.route('/', accountRoutes({ users, sessions, smsCodes: new SmsCodes(print), visitors }));
  routes.all('*', (c) => refuse(c, new Refusal(400, '暂不支持此操作')));
  routes.onError((error, c) => {
    if (error instanceof Refusal) return refuse(c, error);
    console.error(error);
    return c.json({ code: 500, msg: '服务器错误，请稍后再试' }, 500);
  });
  return routes;
}

function tooLarge(c: Context) {
  c.header('Connection', 'close'); // the rest of the body is still on its way
  return refuse(c, new Refusal(413, '提交的内容过大'));
}
