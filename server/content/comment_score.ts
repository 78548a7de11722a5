import { setTimeout as pause } from 'node:timers/promises';
import { BATCH_SIZE } from '../batched_writes';
import { now } from '../clock';
import type { Database } from '../database';

/** Each like and each answer lets a comment stand higher. */
export const adjustScore = (database: Pick<Database, 'updateTable'>, id: number, by: 1 | -1) =>
  database
    .updateTable('comments')
    .set(({ eb }) => ({ heat: eb('heat', '+', by) }))
    .where('id', '=', id)
    .execute();

/** Takes a user's likes and answers back from the comments of others, a few at a time. */
export async function withdrawLikesAndReplies(database: Database, userId: number) {
  const answers = database.selectFrom('comments').where('user_id', '=', userId).where('deleted_at', 'is', null);
  const someAnswers = answers.where('parent_id', 'is not', null).select('id').limit(BATCH_SIZE);
  const likes = database.selectFrom('comment_likes').where('user_id', '=', userId);
  const someLikes = likes.select('comment_id').limit(BATCH_SIZE);
  const withdrawBatch = () =>
    database.transaction().execute(async (trx) => {
      const answered = await trx
        .updateTable('comments')
        .set({ deleted_at: now() })
        .where('id', 'in', someAnswers)
        .returning('parent_id as id')
        .execute();
      const liked = await trx
        .deleteFrom('comment_likes')
        .where('user_id', '=', userId)
        .where('comment_id', 'in', someLikes)
        .returning('comment_id as id')
        .execute();
      for (const { id } of [...answered, ...liked]) await adjustScore(trx, id!, -1);
      return answered.length + liked.length;
    });
  while (await withdrawBatch()) await pause(1);
}
