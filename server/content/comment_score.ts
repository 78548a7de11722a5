import { setTimeout as pause } from 'node:timers/promises';
import { now } from '../clock';
import { BATCH_SIZE } from '../database/batched_writes';
import type { Database } from '../database/database';

/** Changes the score by which comments are sorted. Each like and each reply counts. */
export const adjustScore = (database: Pick<Database, 'updateTable'>, id: number, by: 1 | -1) =>
  database
    .updateTable('comments')
    .set(({ eb }) => ({ heat: eb('heat', '+', by) }))
    .where('id', '=', id)
    .execute();

/** Withdraws a user's likes and replies from the comments of others, in batches. */
export async function deleteLikesAndReplies(database: Database, userId: number) {
  const replyBatch = database
    .selectFrom('comments')
    .where('user_id', '=', userId)
    .where('deleted_at', 'is', null)
    .where('parent_id', 'is not', null)
    .select('id')
    .limit(BATCH_SIZE);
  const likeBatch = database
    .selectFrom('comment_likes')
    .where('user_id', '=', userId)
    .select('comment_id')
    .limit(BATCH_SIZE);
  const withdrawBatch = () =>
    database.transaction().execute(async (trx) => {
      const replied = await trx
        .updateTable('comments')
        .set({ deleted_at: now() })
        .where('id', 'in', replyBatch)
        .returning('parent_id as id')
        .execute();
      const liked = await trx
        .deleteFrom('comment_likes')
        .where('user_id', '=', userId)
        .where('comment_id', 'in', likeBatch)
        .returning('comment_id as id')
        .execute();
      for (const { id } of [...replied, ...liked]) await adjustScore(trx, id!, -1);
      return replied.length + liked.length;
    });
  while (await withdrawBatch()) await pause(1);
}
