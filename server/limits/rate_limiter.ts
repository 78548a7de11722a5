import { createHash } from 'node:crypto';
import { sql } from 'kysely';
import { now } from '../clock';
import type { Database } from '../database/database';
import { ApiError } from '../errors';
import {
  CLOCK_SKEW_MS,
  type LimitedAction,
  networkOf,
  RATE_LIMITS,
  type RateLimitSubject,
} from './limits';

const PER_USER_ACTIONS = (Object.keys(RATE_LIMITS) as LimitedAction[]).filter(
  (action) => RATE_LIMITS[action].by.join() === 'user',
);

/**
 * Counts actions in the database, which all servers share. A count restarts when its time window is
 * over.
 */
export class RateLimiter {
  constructor(
    private readonly database: Database,
    private readonly clock = now,
  ) {}

  /** Counts an action. Throws if it exceeds the limit. */
  async consume(
    action: LimitedAction,
    subject: RateLimitSubject,
    amount = 1,
    max: number = RATE_LIMITS[action].max,
  ) {
    if (await this.tryConsume(action, subject, amount, max)) return;
    const [code, message] = RATE_LIMITS[action].error;
    throw new ApiError(code, message);
  }

  /** Counts an action, or returns false if it exceeds the limit. Such an action isn't counted. */
  async tryConsume(
    action: LimitedAction,
    subject: RateLimitSubject,
    amount = 1,
    max: number = RATE_LIMITS[action].max,
  ): Promise<boolean> {
    const until = this.clock() + RATE_LIMITS[action].windowMs;
    const isExpired = this.isExpired(action);
    const counted = await this.database
      .insertInto('counts')
      .values({ key: keyOf(action, subject), count: amount, until })
      .onConflict((conflict) =>
        conflict
          .column('key')
          .doUpdateSet({
            count: sql`CASE WHEN ${isExpired} THEN 0 ELSE counts.count END + ${amount}`,
            until: sql`CASE WHEN ${isExpired} THEN ${until} ELSE counts.until END`,
          })
          .where(sql<boolean>`${isExpired} OR counts.count + ${amount} <= ${max}`),
      )
      .returning('key')
      .executeTakeFirst();
    return !!counted;
  }

  /** Counts an action toward several limits, or toward none if one of them is exceeded. */
  async consumeAll(actions: LimitedAction[], subject: RateLimitSubject) {
    const consumed: LimitedAction[] = [];
    try {
      for (const action of actions) {
        await this.consume(action, subject);
        consumed.push(action);
      }
    } catch (error) {
      await this.refundAll(consumed, subject);
      throw error;
    }
  }

  /**
   * Runs an attempt that counts only if it fails, such as a sign-in. It is counted before it begins
   * and refunded when it succeeds, so that concurrent attempts get no further than consecutive
   * ones.
   */
  async limitFailures<Result>(
    actions: LimitedAction[],
    subject: RateLimitSubject,
    attempt: () => Promise<Result>,
  ): Promise<Result> {
    await this.consumeAll(actions, subject);
    const result = await attempt();
    await this.refundAll(actions, subject);
    return result;
  }

  async remaining(action: LimitedAction, subject: RateLimitSubject): Promise<number> {
    const counted = await this.database
      .selectFrom('counts')
      .where('key', '=', keyOf(action, subject))
      .where(({ not }) => not(this.isExpired(action)))
      .select('count')
      .executeTakeFirst();
    return RATE_LIMITS[action].max - (counted?.count ?? 0);
  }

  /** Subtracts an action that had no effect. The count may have restarted since. */
  async refund(action: LimitedAction, subject: RateLimitSubject, amount = 1) {
    await this.database
      .updateTable('counts')
      .set({ count: sql`CASE WHEN count > ${amount} THEN count - ${amount} ELSE 0 END` })
      .where('key', '=', keyOf(action, subject))
      .execute();
  }

  async refundAll(actions: LimitedAction[], subject: RateLimitSubject) {
    await Promise.all(actions.map((action) => this.refund(action, subject)));
  }

  /** Copies the counts of one user to another, except where those of the other are higher. */
  async copyCounts(from: RateLimitSubject['user'], to: RateLimitSubject['user']) {
    for (const action of PER_USER_ACTIONS) {
      const row = await this.database
        .selectFrom('counts')
        .where('key', '=', keyOf(action, { user: from }))
        .select(['count', 'until'])
        .executeTakeFirst();
      if (!row) continue;
      await this.database
        .insertInto('counts')
        .values({ ...row, key: keyOf(action, { user: to }) })
        .onConflict((conflict) =>
          conflict.column('key').doUpdateSet(row).where('counts.count', '<', row.count),
        )
        .execute();
    }
  }

  /**
   * Whether the time window of a count is over, or ends further ahead than possible: then the clock
   * was wrong.
   */
  private isExpired(action: LimitedAction) {
    const time = this.clock();
    return sql<boolean>`(counts.until <= ${time} OR counts.until > ${time + RATE_LIMITS[action].windowMs + CLOCK_SKEW_MS})`;
  }
}

/** Hashes the subject, so that the key doesn't reveal it. */
function keyOf(action: LimitedAction, subject: RateLimitSubject) {
  const all = { ...subject, network: networkOf(subject.client ?? '') };
  const values = RATE_LIMITS[action].by.map((name) => all[name as keyof typeof all]);
  return createHash('sha256')
    .update([action, ...values].join(' '))
    .digest('base64');
}
