import { createHash, randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { present } from '../clock';
import type { Database } from '../database';
import type { User } from './users';
import { type Asker, privateCookie, type Visitors } from './visitors';

const COOKIE = 'device';
const KEPT_FOR = 365 * 24 * 3600; // seconds
const MOST = 20;

/** Browsers that users signed in with. There they go on with the password while strangers guess at it elsewhere. */
export class Devices {
  constructor(
    private readonly database: Database,
    private readonly visitors: Visitors,
  ) {}

  /** Notes that a user is signed in, and lets the browser tell so next time. */
  async note(c: Context, userId: number) {
    const told = getCookie(c, COOKIE);
    if (!told && !c.req.header('Origin')) return; // no browser: it keeps no cookies, and would push out those that do
    const device = told ?? randomUUID();
    setCookie(c, COOKIE, device, { ...privateCookie(c), maxAge: KEPT_FOR });
    const until = present() + KEPT_FOR * 1000;
    await this.database
      .insertInto('devices')
      .values({ key: keyOf(userId, device), user_id: userId, until })
      .onConflict((known) => known.column('key').doUpdateSet({ until }))
      .execute();
    const own = this.database.selectFrom('devices').where('user_id', '=', userId).select('key');
    const latest = own.orderBy('until', 'desc').limit(MOST);
    await this.database.deleteFrom('devices').where('user_id', '=', userId).where('key', 'not in', latest).execute();
  }

  /** Who asks for something about an account. Its owner counts by a browser used before, not with all of an address. */
  async askerOf(c: Context, user?: User): Promise<Asker> {
    const asker = this.visitors.askerOf(c);
    const device = getCookie(c, COOKIE);
    if (!user || !device) return asker;
    const key = keyOf(user.id, device);
    const known = this.database.selectFrom('devices').where('key', '=', key).where('until', '>', present());
    return (await known.select('key').executeTakeFirst()) ? { ...asker, client: key, isKnown: true } : asker;
  }

  async forget(userId: number) {
    await this.database.deleteFrom('devices').where('user_id', '=', userId).execute();
  }
}

const keyOf = (userId: number, device: string) => createHash('sha256').update(`${userId} ${device}`).digest('base64');
