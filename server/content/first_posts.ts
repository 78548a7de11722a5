import { knowledgeArticleById, knowledgeEntries } from '../../src/charts/knowledge/articles';
import { builtInBackendCategories } from '../../src/community/content/category';
import { PostDocument } from '../../src/documents/post_document';
import { SYSTEM_USER } from '../accounts/users';
import { now, nowIso } from '../clock';
import type { Database } from '../database/database';
import { serializeForStorage, storePost } from './publish';

const MINUTE = 60_000; // between two posts

/** Publishes the built-in articles as the first posts of a new community, all or none. */
export function publishFirstPosts(database: Database) {
  return database.transaction().execute(async (trx) => {
    const createdAt = nowIso();
    const isNew = await trx
      .insertInto('users')
      .values({ ...SYSTEM_USER, created_at: createdAt, updated_at: createdAt })
      .onConflict((conflict) => conflict.doNothing())
      .returning('id')
      .executeTakeFirst();
    if (!isNew) return;
    const categoryId = builtInBackendCategories.find(({ name }) => name === '学习')?.id;
    const articles = knowledgeEntries.toReversed();
    for (const [index, { id }] of articles.entries()) {
      const document = PostDocument.fromJson({ ...knowledgeArticleById(id) });
      const at = now() - (articles.length - index) * MINUTE;
      await storePost(
        trx,
        database.kind,
        SYSTEM_USER,
        { id, categoryId, at },
        serializeForStorage(id, document),
      );
    }
  });
}
