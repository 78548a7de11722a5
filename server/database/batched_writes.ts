import { setTimeout as pause } from 'node:timers/promises';
import { type RawBuilder, sql } from 'kysely';
import type { Database } from './database';

export const BATCH_SIZE = 100;

type Condition = RawBuilder<boolean>;

/**
 * Deletes rows in small batches, so that other requests don't have to wait. `key` is a column in
 * which they differ.
 */
export const deleteInBatches = (
  database: Database,
  table: string,
  key: string,
  condition: Condition,
  signal?: AbortSignal,
) =>
  runInBatches(
    database,
    sql`DELETE FROM ${sql.table(table)} WHERE ${batchOf(table, key, condition)}`,
    signal,
  );

/** Updates rows with an `id` in the same way. The change must make `condition` false for them. */
export const updateInBatches = (
  database: Database,
  table: string,
  condition: Condition,
  change: RawBuilder<unknown>,
) =>
  runInBatches(
    database,
    sql`UPDATE ${sql.table(table)} SET ${change} WHERE ${batchOf(table, 'id', condition)}`,
  );

function batchOf(table: string, key: string, condition: Condition) {
  const id = sql.ref(key);
  return sql`${condition} AND ${id} IN (SELECT ${id} FROM ${sql.table(table)} WHERE ${condition} LIMIT ${BATCH_SIZE})`;
}

async function runInBatches(
  database: Database,
  statement: RawBuilder<unknown>,
  signal?: AbortSignal,
) {
  let changedRows = BATCH_SIZE;
  while (changedRows >= BATCH_SIZE && !signal?.aborted) {
    const { numAffectedRows } = await statement.execute(database);
    changedRows = Number(numAffectedRows);
    await pause(1);
  }
}
