import { knowledgeArticleById, knowledgeEntries } from '../../src/charts/knowledge/articles';
import { ownCategories } from '../../src/community/content/category';
import { PostDocument } from '../../src/documents/post_document';
import { HOUSE } from '../backend/users';
import { present, presentText } from '../clock';
import type { Database } from '../database';
import { storedText, storePost } from './publish';

const MINUTE = 60_000; // between two of them

/** A new community is not empty: its first posts are the articles that the application brings along, all or none. */
export function publishFirstPosts(database: Database) {
  return database.transaction().execute(async (step) => {
    const now = presentText();
    const isNew = await step
      .insertInto('users')
      .values({ ...HOUSE, created_at: now, updated_at: now })
      .onConflict((known) => known.doNothing())
      .returning('id')
      .executeTakeFirst();
    if (!isNew) return;
    const categoryId = ownCategories.find(({ name }) => name === '学习')?.id;
    const articles = knowledgeEntries.toReversed();
    for (const [index, { id }] of articles.entries()) {
      const document = PostDocument.fromJson({ ...knowledgeArticleById(id) });
      const at = present() - (articles.length - index) * MINUTE;
      await storePost(step, database.kind, HOUSE, { id, categoryId, at }, storedText(id, document));
    }
  });
}
