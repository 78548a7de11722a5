import { setTimeout as pause } from 'node:timers/promises';
import { present } from '../clock';
import type { Database } from '../database';
import { AT_ONCE } from '../remove_rows';

/** Each like and each answer lets a comment stand higher. */
export const warm = (database: Pick<Database, 'updateTable'>, id: number, by: 1 | -1) =>
  database
    .updateTable('comments')
    .set(({ eb }) => ({ heat: eb('heat', '+', by) }))
    .where('id', '=', id)
    .execute();

/** Takes a user's likes and answers back from the comments of others, a few at a time. */
export async function coolComments(database: Database, userId: number) {
  const answers = database.selectFrom('comments').where('user_id', '=', userId).where('deleted_at', 'is', null);
  const someAnswers = answers.where('parent_id', 'is not', null).select('id').limit(AT_ONCE);
  const likes = database.selectFrom('comment_likes').where('user_id', '=', userId);
  const someLikes = likes.select('comment_id').limit(AT_ONCE);
  const takeSome = () =>
    database.transaction().execute(async (step) => {
      const answered = await step
        .updateTable('comments')
        .set({ deleted_at: present() })
        .where('id', 'in', someAnswers)
        .returning('parent_id as id')
        .execute();
      const liked = await step
        .deleteFrom('comment_likes')
        .where('user_id', '=', userId)
        .where('comment_id', 'in', someLikes)
        .returning('comment_id as id')
        .execute();
      for (const { id } of [...answered, ...liked]) await warm(step, id!, -1);
      return answered.length + liked.length;
    });
  while (await takeSome()) await pause(1);
}
