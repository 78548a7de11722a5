import { setTimeout as pause } from 'node:timers/promises';
import { type RawBuilder, sql } from 'kysely';
import type { Database } from './database';

const AT_ONCE = 100;

/** Removes rows a few at a time, so that nobody waits for it. `key` names the column that tells them apart. */
export async function removeRows(
  database: Database,
  table: string,
  key: string,
  which: RawBuilder<boolean>,
  signal?: AbortSignal,
) {
  const [rows, id] = [sql.table(table), sql.ref(key)];
  const some = sql`SELECT ${id} FROM ${rows} WHERE ${which} LIMIT ${AT_ONCE}`;
  for (let removed = AT_ONCE; removed >= AT_ONCE && !signal?.aborted; await pause(1)) {
    const { numAffectedRows } = await sql`DELETE FROM ${rows} WHERE ${which} AND ${id} IN (${some})`.execute(database);
    removed = Number(numAffectedRows);
  }
}
