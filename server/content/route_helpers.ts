import type { Context } from 'hono';

export const MAX_DOCUMENT_BYTES = 1_000_000;

/** Returns an integer of the query string, up to `max`. */
export function integerQuery(c: Context, name: string, fallback: number, max: number): number {
  const count = Number(c.req.query(name) ?? fallback);
  return Number.isInteger(count) && count >= 0 ? Math.min(count, max) : fallback;
}

export const toIsoTime = (time: number) => new Date(time).toISOString();

/** Returns the URL of an avatar; profiles only contain its name. */
export const avatarUrl = (avatar: string | null) => avatar && `/files/user/${avatar}`;
