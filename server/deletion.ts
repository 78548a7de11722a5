import { setTimeout as pause } from 'node:timers/promises';
import { type RawBuilder, sql } from 'kysely';
import { deleteLikesAndReplies } from './content/comment_score';
import { deleteFiles } from './content/file_storage';
import { BATCH_SIZE, deleteInBatches } from './database/batched_writes';
import type { Database } from './database/database';
import { describeError, log } from './log';

const MAX_WAIT_MS = 10_000;
const PAGES_PER_MERGE = 20;

/**
 * Columns that refer to a user, and to a post. `key` is a column in which the rows with the same
 * reference differ.
 */
const USER_REFERENCES = [
  { table: 'notifications', column: 'sender_id', key: 'id' },
  { table: 'notifications', column: 'user_id', key: 'id' },
  { table: 'follows', column: 'follower_id', key: 'followed_id' },
  { table: 'follows', column: 'followed_id', key: 'follower_id' },
  { table: 'favorites', column: 'user_id', key: 'post_id' },
  { table: 'post_likes', column: 'user_id', key: 'post_id' },
];
const POST_REFERENCES = [
  { table: 'notifications', column: 'post_id', key: 'id' },
  { table: 'favorites', column: 'post_id', key: 'user_id' },
  { table: 'post_likes', column: 'post_id', key: 'user_id' },
];

/**
 * Deletes all interactions with a post. Popular posts have so many that a single statement would
 * block other requests.
 */
export async function deletePostInteractions(database: Database, id: string) {
  for (const { table, column, key } of POST_REFERENCES) {
    await deleteInBatches(database, table, key, sql`${sql.ref(column)} = ${id}`);
  }
  await purgeComments(database, sql`post_id = ${id}`);
}

/**
 * Deletes comments after their replies and likes, which would otherwise be deleted with them in a
 * single statement.
 */
export async function purgeComments(
  database: Database,
  condition: RawBuilder<boolean>,
  signal?: AbortSignal,
) {
  while (!signal?.aborted) {
    const batch = await sql<{
      id: number;
    }>`SELECT id FROM comments WHERE ${condition} LIMIT ${BATCH_SIZE}`.execute(database);
    if (!batch.rows.length) return;
    const ids = sql.join(batch.rows.map(({ id }) => id));
    await purgeComments(database, sql`parent_id IN (${ids})`, signal);
    await deleteInBatches(
      database,
      'comment_likes',
      'user_id',
      sql`comment_id IN (${ids})`,
      signal,
    );
    await deleteInBatches(database, 'comments', 'id', sql`id IN (${ids})`, signal);
  }
}

/**
 * Deletes a user. Their sessions end and their phone number is free immediately. Their data is
 * deleted in batches: this waits for `MAX_WAIT_MS` at most, and the rest is deleted in the
 * background.
 */
export async function deleteUser(database: Database, id: number) {
  await database.transaction().execute(async (trx) => {
    await trx
      .insertInto('leaving_users')
      .values({ user_id: id })
      .onConflict((conflict) => conflict.doNothing())
      .execute();
    await trx
      .updateTable('users')
      .set({ phone: null, wechat: null, password: null })
      .where('id', '=', id)
      .execute();
  });
  await deleteInBatches(database, 'sessions', 'id', sql`user_id = ${id}`);
  await Promise.race([deleteUserData(database, id), pause(MAX_WAIT_MS, undefined, { ref: false })]);
}

/** Whether a user no longer exists. Some of their data may remain for a while. */
export async function isUserDeleted(database: Database, id: number): Promise<boolean> {
  const user = await database
    .selectFrom('users')
    .where('id', '=', id)
    .where('id', 'not in', database.selectFrom('leaving_users').select('user_id'))
    .select('id')
    .executeTakeFirst();
  return !user;
}

/** Resumes interrupted deletions of users. */
export async function resumeUserDeletions(database: Database) {
  const leaving = await database.selectFrom('leaving_users').select('user_id').execute();
  for (const { user_id } of leaving) await deleteUserData(database, user_id);
}

async function deleteUserData(database: Database, id: number) {
  try {
    await deletePostsOf(database, id);
    for (const { table, column, key } of USER_REFERENCES) {
      await deleteInBatches(database, table, key, sql`${sql.ref(column)} = ${id}`);
    }
    await deleteLikesAndReplies(database, id);
    await purgeComments(database, sql`user_id = ${id}`);
    const drafts = await database
      .selectFrom('drafts')
      .where('user_id', '=', id)
      .select('id')
      .execute();
    // One by one, since each can be large.
    for (const draft of drafts) {
      await deleteInBatches(database, 'drafts', 'id', sql`id = ${draft.id}`);
    }
    await deleteFilesOf(database, id);
    if (database.kind === 'sqlite') await purgeSearchIndex(database);
    await database.deleteFrom('users').where('id', '=', id).execute();
    await database.purgeDeleted();
  } catch (error) {
    log(`Could not delete all data of an account; will retry: ${describeError(error)}`);
  }
}

async function deletePostsOf(database: Database, userId: number) {
  while (true) {
    const post = await database
      .selectFrom('posts')
      .where('author_id', '=', userId)
      .select('id')
      .limit(1)
      .executeTakeFirst();
    if (!post) return;
    await deletePostInteractions(database, post.id);
    await database.deleteFrom('posts').where('id', '=', post.id).execute();
  }
}

async function deleteFilesOf(database: Database, userId: number) {
  while (true) {
    const file = await database
      .selectFrom('files')
      .where('user_id', '=', userId)
      .select('path')
      .limit(1)
      .executeTakeFirst();
    if (!file) return;
    await deleteFiles(database, [file.path]);
  }
}

/**
 * Erases the texts of deleted and edited posts. Otherwise the search index, of which backups have a
 * copy, would still contain them.
 */
export async function purgePosts(database: Database, signal: AbortSignal) {
  database.requireDiskSpace(); // the write-ahead log grows meanwhile
  if (database.kind === 'sqlite') await purgeSearchIndex(database, signal);
  await database.purgeDeleted();
}

/**
 * Rebuilds the search index a few pages at a time: until then, deleted entries are only marked. A
 * negative number of pages starts a merge, a positive one continues it, and fewer than two changes
 * mean that nothing is left.
 */
async function purgeSearchIndex(database: Database, signal?: AbortSignal) {
  const countChanges = async () => {
    const { rows } = await sql<{ count: number }>`SELECT total_changes() AS count`.execute(
      database,
    );
    return rows[0].count;
  };
  for (let pages = -PAGES_PER_MERGE; !signal?.aborted; pages = PAGES_PER_MERGE) {
    await database.waitForCheckpoint();
    const before = await countChanges();
    await sql`INSERT INTO post_words (post_words, rank) VALUES ('merge', ${pages})`.execute(
      database,
    );
    if ((await countChanges()) - before < 2) return;
    await pause(1);
  }
}
