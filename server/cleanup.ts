import { sql } from 'kysely';
import { now } from './clock';
import { deleteExpiredDraft } from './content/drafts';
import { deleteExpiredFile } from './content/file_storage';
import { reindexRenamedAuthors } from './content/reindex';
import { deleteInBatches } from './database/batched_writes';
import type { Database } from './database/database';
import { purgeComments, purgePosts, resumeUserDeletions } from './deletion';
import { describeError, log } from './log';

const MINUTE = 60_000;

/**
 * Tables whose rows expire at the time in a column, or `retentionMs` later. `key` is a column in
 * which the rows differ.
 */
const EXPIRING_TABLES = [
  { table: 'sessions', key: 'id', time: 'until', retentionMs: 0 },
  { table: 'captchas', key: 'id', time: 'until', retentionMs: 0 },
  { table: 'devices', key: 'key', time: 'until', retentionMs: 0 },
  { table: 'counts', key: 'key', time: 'until', retentionMs: 0 },
  { table: 'sms_codes', key: 'key', time: 'sent_at', retentionMs: 60 * MINUTE },
];

const COMMENT_RETENTION_MS = 30 * 24 * 60 * MINUTE;

/** The privacy policy promises a day. Each time rebuilds the search index. */
const PURGE_INTERVAL_MS = 12 * 60 * MINUTE;

/**
 * Deletes expired data every minute, in small batches that don't block other requests. Returns a
 * function that stops it.
 */
export function startCleanup(database: Database): () => Promise<void> {
  const controller = new AbortController();
  const { signal } = controller;
  let running = Promise.resolve();
  let purgedAt = Number.NEGATIVE_INFINITY;
  const timer = setInterval(() => {
    running = running
      .then(cleanUp)
      .catch((error) => log(`Cleanup failed: ${describeError(error)}`));
  }, MINUTE).unref();

  async function cleanUp() {
    await database.syncClock();
    for (const { table, key, time, retentionMs } of EXPIRING_TABLES) {
      await deleteInBatches(
        database,
        table,
        key,
        sql`${sql.ref(time)} <= ${now() - retentionMs}`,
        signal,
      );
    }
    await purgeComments(database, sql`deleted_at <= ${now() - COMMENT_RETENTION_MS}`, signal);
    let hasExpiredDrafts = true; // before the files, which they may be the last to show
    while (hasExpiredDrafts && !signal.aborted) {
      hasExpiredDrafts = await deleteExpiredDraft(database);
    }
    let hasExpiredFiles = true;
    while (hasExpiredFiles && !signal.aborted) hasExpiredFiles = await deleteExpiredFile(database);
    await reindexRenamedAuthors(database, signal);
    if (!signal.aborted) await resumeUserDeletions(database);
    if (!signal.aborted && performance.now() - purgedAt >= PURGE_INTERVAL_MS) {
      purgedAt = performance.now();
      await purgePosts(database, signal);
    }
  }

  return async () => {
    controller.abort();
    clearInterval(timer);
    await running;
  };
}
