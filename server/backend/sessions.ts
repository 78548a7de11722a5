import { createHash, randomBytes } from 'node:crypto';
import type { Database } from '../database';
import { Refusal } from './reply';

const HOUR = 3_600_000;
const ACCESS_FOR = 2 * HOUR;
const SESSION_FOR = 30 * 24 * HOUR;

/**
 * Signed-in devices. Tokens are random and kept as hashes only. A refresh gives a new access token and keeps the
 * refresh token, so that a lost reply or two tabs refreshing at once sign nobody out.
 */
export class Sessions {
  constructor(
    private readonly database: Database,
    private readonly now = Date.now,
  ) {}

  start(userId: number) {
    this.forgetOld();
    const refreshToken = newToken();
    const { lastInsertRowid } = this.database
      .prepare('INSERT INTO sessions (user_id, refresh_hash, expires_at) VALUES (?, ?, ?)')
      .run(userId, hashOf(refreshToken), this.now() + SESSION_FOR);
    return { access_token: this.addAccessToken(Number(lastInsertRowid)), refresh_token: refreshToken };
  }

  refresh(refreshToken: string) {
    const session = this.database
      .prepare('UPDATE sessions SET expires_at = ? WHERE refresh_hash = ? AND expires_at > ? RETURNING id')
      .get(this.now() + SESSION_FOR, hashOf(refreshToken), this.now()) as { id: number } | undefined;
    if (!session) throw new Refusal(4003, '登录已失效，请重新登录');
    return { access_token: this.addAccessToken(session.id), refresh_token: refreshToken };
  }

  /** The user whom an access token belongs to. */
  userOf(accessToken: string): number {
    const token = this.database
      .prepare(`SELECT user_id, t.expires_at FROM access_tokens t JOIN sessions s ON s.id = session_id WHERE hash = ?`)
      .get(hashOf(accessToken)) as { user_id: number; expires_at: number } | undefined;
    if (!token) throw new Refusal(4001, '请先登录');
    if (token.expires_at <= this.now()) throw new Refusal(4002, '登录信息已过期');
    return token.user_id;
  }

  end(refreshToken: string) {
    this.database.prepare('DELETE FROM sessions WHERE refresh_hash = ?').run(hashOf(refreshToken));
  }

  private addAccessToken(sessionId: number) {
    const token = newToken();
    this.database
      .prepare('INSERT INTO access_tokens (hash, session_id, expires_at) VALUES (?, ?, ?)')
      .run(hashOf(token), sessionId, this.now() + ACCESS_FOR);
    return token;
  }

  private forgetOld() {
    this.database.prepare('DELETE FROM sessions WHERE expires_at <= ?').run(this.now());
    this.database.prepare('DELETE FROM access_tokens WHERE expires_at <= ?').run(this.now() - SESSION_FOR);
  }
}

const newToken = () => randomBytes(32).toString('base64url');
const hashOf = (token: string) => createHash('sha256').update(token).digest('base64');
