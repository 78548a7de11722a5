import { sql } from 'kysely';
import { present } from './clock';
import { indexRenamed } from './content/index_anew';
import { removeOutdated } from './content/stored_files';
import type { Database } from './database';
import { CODES } from './limits';
import { log, reasonOf } from './log';
import { removeComments, removeLeaving } from './removal';
import { removeRows } from './remove_rows';

const MINUTE = 60_000;

/** Where rows run out: the table, its key, the time it goes by, and how long a row is kept after it. */
const RUNNING_OUT = [
  ['sessions', 'id', 'until', 0],
  ['captchas', 'id', 'until', 0],
  ['devices', 'key', 'until', 0],
  ['counts', 'key', 'until', 0],
  ['sms_codes', 'sent_at', 'sent_at', CODES.within],
] as const;

const DELETED_COMMENTS_KEPT = 30 * 24 * 60 * MINUTE;

/** Removes what has run out, a little at a time, so that nobody waits for it. Gives a way to stop. */
export function clearLeftovers(database: Database): () => Promise<void> {
  const control = new AbortController();
  const { signal } = control;
  let clearing = Promise.resolve();
  const timer = setInterval(() => {
    clearing = clearing.then(clear).catch((error) => log(`What has run out stays for now: ${reasonOf(error)}`));
  }, MINUTE).unref();

  async function clear() {
    await database.followClock();
    for (const [table, key, time, keptFor] of RUNNING_OUT) {
      await removeRows(database, table, key, sql`${sql.ref(time)} <= ${present() - keptFor}`, signal);
    }
    await removeComments(database, sql`deleted_at <= ${present() - DELETED_COMMENTS_KEPT}`, signal);
    while (!signal.aborted && (await removeOutdated(database)));
    await indexRenamed(database, signal);
    if (!signal.aborted) await removeLeaving(database);
  }

  return async () => {
    control.abort();
    clearInterval(timer);
    await clearing;
  };
}
