import { setTimeout as pause } from 'node:timers/promises';
import { type RawBuilder, sql } from 'kysely';
import type { Database } from './database';

export const AT_ONCE = 100;

/** Rows of a table. `key` names the column that tells them apart. */
type Rows = [table: string, key: string, which: RawBuilder<boolean>];

/** Removes rows a few at a time, so that nobody waits for it. */
export const removeRows = (database: Database, table: string, key: string, which: Rows[2], signal?: AbortSignal) =>
  inSteps(database, sql`DELETE FROM ${sql.table(table)}`, [table, key, which], signal);

/** Changes rows in the same way. After the change they must not be among them any more. */
export const changeRows = (
  database: Database,
  table: string,
  key: string,
  which: Rows[2],
  change: RawBuilder<unknown>,
) => inSteps(database, sql`UPDATE ${sql.table(table)} SET ${change}`, [table, key, which]);

async function inSteps(database: Database, step: RawBuilder<unknown>, [table, key, which]: Rows, signal?: AbortSignal) {
  const id = sql.ref(key);
  const some = sql`SELECT ${id} FROM ${sql.table(table)} WHERE ${which} LIMIT ${AT_ONCE}`;
  for (let done = AT_ONCE; done >= AT_ONCE && !signal?.aborted; await pause(1)) {
    const { numAffectedRows } = await sql`${step} WHERE ${which} AND ${id} IN (${some})`.execute(database);
    done = Number(numAffectedRows);
  }
}
