import { setTimeout as pause } from 'node:timers/promises';
import { sql } from 'kysely';
import { removeOutdated } from './content/stored_files';
import type { Database } from './database';
import { CODES } from './limits';
import { log, reasonOf } from './log';

const MINUTE = 60_000;
const AT_ONCE = 500;

/** Where rows run out: the table, its key, the time it goes by, and how long a row is kept after it. */
const RUNNING_OUT = [
  ['sessions', 'id', 'until', 0],
  ['captchas', 'id', 'until', 0],
  ['counts', 'key', 'until', 0],
  ['sms_codes', 'sent_at', 'sent_at', CODES.within],
  ['comments', 'id', 'deleted_at', 30 * 24 * 60 * MINUTE],
] as const;

/** Removes what has run out, a little at a time, so that nobody waits for it. Gives a way to stop. */
export function clearLeftovers(database: Database): () => Promise<void> {
  let isStopped = false;
  let clearing = Promise.resolve();
  const timer = setInterval(() => {
    clearing = clearing.then(clear).catch((error) => log(`What has run out stays for now: ${reasonOf(error)}`));
  }, MINUTE).unref();

  async function clear() {
    for (const [table, key, time, keptFor] of RUNNING_OUT) {
      const [rows, id, runsOut] = [sql.table(table), sql.ref(key), sql.ref(time)];
      const some = sql`SELECT ${id} FROM ${rows} WHERE ${runsOut} <= ${Date.now() - keptFor} LIMIT ${AT_ONCE}`;
      for (let removed = AT_ONCE; removed === AT_ONCE && !isStopped; await pause(10)) {
        const { numAffectedRows } = await sql`DELETE FROM ${rows} WHERE ${id} IN (${some})`.execute(database);
        removed = Number(numAffectedRows);
      }
    }
    while (!isStopped && (await removeOutdated(database)));
  }

  return async () => {
    isStopped = true;
    clearInterval(timer);
    await clearing;
  };
}
