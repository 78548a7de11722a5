import { createHash, randomBytes } from 'node:crypto';
import type { Database } from '../database';
import { Refusal } from './reply';
import type { User } from './users';

const HOUR = 3_600_000;
const ACCESS_FOR = 2 * HOUR;
const SESSION_FOR = 30 * 24 * HOUR;

export interface SignedIn {
  user: User;
  sessionId: number;
}

interface SessionTokens {
  session_id: number;
  access_hash: string;
  access_until: number;
  refresh_hash: string;
  replaced_hash: string | null;
}

/**
 * Signed-in devices. Each has a name, which both its tokens begin with, and keeps the tokens as hashes only. A refresh
 * replaces both. The refresh token before still counts until the new access token is used, since a reply may get lost;
 * an older one is in strange hands and ends the session.
 */
export class Sessions {
  private readonly find;
  private readonly replaceTokens;

  constructor(
    private readonly database: Database,
    private readonly now = Date.now,
  ) {
    this.find = database.prepare<[string, number], SessionTokens & User>(
      `SELECT s.id AS session_id, access_hash, access_until, refresh_hash, replaced_hash, u.*
       FROM sessions s JOIN users u ON u.id = user_id WHERE name = ? AND until > ?`,
    );
    this.replaceTokens = database.prepare(
      `UPDATE sessions SET access_hash = ?, access_until = ?, refresh_hash = ?, replaced_hash = ?, until = ?
       WHERE id = ?`,
    );
  }

  start(userId: number) {
    this.database.prepare('DELETE FROM sessions WHERE until <= ?').run(this.now());
    const name = randomText();
    const { lastInsertRowid } = this.database
      .prepare(`INSERT INTO sessions (user_id, name, access_hash, access_until, refresh_hash, until)
                VALUES (?, ?, '', 0, '', 0)`)
      .run(userId, name);
    return this.giveTokens(Number(lastInsertRowid), name, null);
  }

  refresh(refreshToken: string) {
    const session = this.named(refreshToken);
    const hash = hashOf(refreshToken);
    if (session?.refresh_hash === hash || session?.replaced_hash === hash) {
      return this.giveTokens(session.session_id, nameIn(refreshToken), hash);
    }
    this.end(refreshToken);
    throw new Refusal(4003, '登录已失效，请重新登录');
  }

  /** Whom an access token belongs to. */
  of(accessToken: string): SignedIn {
    const session = this.named(accessToken);
    if (!session) throw new Refusal(4001, '请先登录');
    const { session_id: sessionId, access_hash, access_until, refresh_hash, replaced_hash, ...user } = session;
    if (access_hash !== hashOf(accessToken) || access_until <= this.now()) throw new Refusal(4002, '登录信息已过期');
    if (replaced_hash) this.database.prepare('UPDATE sessions SET replaced_hash = NULL WHERE id = ?').run(sessionId);
    return { user, sessionId };
  }

  end(token: string) {
    this.database.prepare('DELETE FROM sessions WHERE name = ?').run(nameIn(token));
  }

  /** Signs a user out everywhere, but for the session that is to go on. */
  endOthers(userId: number, except?: number) {
    this.database.prepare('DELETE FROM sessions WHERE user_id = ? AND id IS NOT ?').run(userId, except ?? null);
  }

  private named(token: string) {
    return this.find.get(nameIn(token), this.now());
  }

  private giveTokens(id: number, name: string, replaced: string | null) {
    const [access, refresh] = [`${name}.${randomText()}`, `${name}.${randomText()}`];
    const now = this.now();
    this.replaceTokens.run(hashOf(access), now + ACCESS_FOR, hashOf(refresh), replaced, now + SESSION_FOR, id);
    return { access_token: access, refresh_token: refresh };
  }
}

const randomText = () => randomBytes(24).toString('base64url');
const nameIn = (token: string) => token.split('.')[0];
const hashOf = (token: string) => createHash('sha256').update(token).digest('base64');
