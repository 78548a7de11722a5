import type { Context } from 'hono';
import type { Visitors } from '../backend/visitors';
import type { Counts } from '../counts';
import type { Database } from '../database';

export interface ContentParts {
  database: Database;
  visitors: Visitors;
  counts: Counts;
}

/** In bytes. */
export const LONGEST_DOCUMENT = 1_000_000;

/** A whole number of the address, held between two others. */
export function countIn(c: Context, name: string, usual: number, most: number): number {
  const count = Number(c.req.query(name) ?? usual);
  return Number.isInteger(count) && count >= 0 ? Math.min(count, most) : usual;
}

export const timeText = (time: number) => new Date(time).toISOString();

/** Where the application loads the picture of a user from; their profile holds only its name. */
export const avatarUrl = (avatar: string | null) => avatar && `/files/user/${avatar}`;
