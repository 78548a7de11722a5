import { setTimeout as pause } from 'node:timers/promises';
import { type RawBuilder, sql } from 'kysely';
import type { Database } from './database';

export const AT_ONCE = 100;

type Condition = RawBuilder<boolean>;

/** Removes rows a few at a time, so that nobody waits for it. `key` names the column that tells them apart. */
export const removeRows = (database: Database, table: string, key: string, which: Condition, signal?: AbortSignal) =>
  repeat(database, sql`DELETE FROM ${sql.table(table)} WHERE ${aFewOf(table, key, which)}`, signal);

/** Changes rows in the same way. After the change they must not be among them any more. */
export const changeRows = (
  database: Database,
  table: string,
  key: string,
  which: Condition,
  change: RawBuilder<unknown>,
) => repeat(database, sql`UPDATE ${sql.table(table)} SET ${change} WHERE ${aFewOf(table, key, which)}`);

function aFewOf(table: string, key: string, which: Condition) {
  const id = sql.ref(key);
  return sql`${which} AND ${id} IN (SELECT ${id} FROM ${sql.table(table)} WHERE ${which} LIMIT ${AT_ONCE})`;
}

async function repeat(database: Database, step: RawBuilder<unknown>, signal?: AbortSignal) {
  for (let done = AT_ONCE; done >= AT_ONCE && !signal?.aborted; await pause(1)) {
    const { numAffectedRows } = await step.execute(database);
    done = Number(numAffectedRows);
  }
}
