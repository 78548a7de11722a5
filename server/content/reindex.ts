import { setTimeout as pause } from 'node:timers/promises';
import type { Transaction } from 'kysely';
import { PostDocument } from '../../src/documents/post_document';
import type { Database } from '../database/database';
import type { Tables } from '../database/tables';
import { bigramsOfPost, searchableTexts } from './publish';
import { indexPost } from './search_index';

/** Reindexes the posts of renamed authors one by one, so that they are found by the new name. */
export async function reindexRenamedAuthors(database: Database, signal: AbortSignal) {
  const renamed = await database.selectFrom('renamed_users').selectAll().execute();
  for (const { user_id, renamed_at } of renamed) {
    const posts = await database
      .selectFrom('posts')
      .where('author_id', '=', user_id)
      .select('id')
      .execute();
    for (const { id } of posts) {
      if (signal.aborted) return;
      const start = performance.now();
      await reindexPost(database, user_id, id);
      // Constant renaming takes at most a fifth of the processor.
      await pause(4 * (performance.now() - start));
    }
    await database
      .deleteFrom('renamed_users')
      .where('user_id', '=', user_id)
      .where('renamed_at', '=', renamed_at)
      .execute();
  }
}

function reindexPost(database: Database, authorId: number, id: string) {
  return database.userTransaction(authorId, async (trx) => {
    const post = await trx
      .selectFrom('posts')
      .innerJoin('post_documents', 'post_id', 'posts.id')
      .innerJoin('users', 'users.id', 'author_id')
      .where('posts.id', '=', id)
      .select(['number', 'content', 'nickname'])
      .executeTakeFirst();
    if (post) await indexStoredPost(trx, database.kind, post);
  });
}

/** A stored post with the name of its author. */
export interface StoredPost {
  number: number;
  content: string;
  nickname: string | null;
}

export async function indexStoredPost(
  trx: Transaction<Tables>,
  kind: Database['kind'],
  post: StoredPost,
) {
  const words = searchableTexts(PostDocument.fromStored(JSON.parse(post.content)));
  await indexPost(trx, kind, post.number, bigramsOfPost(post, { words }));
}
