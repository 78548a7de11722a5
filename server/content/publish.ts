import type { Transaction } from 'kysely';
import { objectOf } from '../../src/app/json';
import { excerptOf, plainText } from '../../src/community/content/excerpt';
import { isTextBlock, type PostBlock } from '../../src/documents/blocks';
import { PostDocument } from '../../src/documents/post_document';
import { Refusal } from '../backend/reply';
import type { User } from '../backend/users';
import type { Database } from '../database';
import type { Tables } from '../tables';
import { coverOf } from './cover';
import { addressesIn, ownsDocument, showFiles } from './document_files';
import { indexPost } from './search_words';

/** What lists carry of a post; the post itself has all of it. */
const LONGEST_TITLE = 200;
const LONGEST_TOPIC = 50;
const MOST_TOPICS = 20;

type Author = Pick<User, 'id' | 'nickname'>;

interface Publication {
  id: string;
  document: PostDocument;
  categoryId?: number;
  /** When it shows; without it at once. */
  at?: number;
}

/** Reads what an editor sends; tells what is wrong with it. */
export function documentIn(body: unknown): PostDocument {
  let document: PostDocument;
  try {
    document = PostDocument.fromJson(objectOf(body));
  } catch (error) {
    throw new Refusal(400, `文档格式不正确：${(error as Error).message}`);
  }
  const local = document.blocks.findIndex((block) => 'url' in block && !/^(https?:\/)?\//.test(block.url));
  if (local >= 0) throw new Refusal(400, `第 ${local + 1} 段的图片或音频还没有上传`);
  return document;
}

/** Publishes a draft of the author, or changes what they have published. Sent twice, it is still one post. */
export async function publish(database: Database, author: Author, post: Publication) {
  if (!(await ownsDocument(database, author.id, post.id))) throw new Refusal(404, '内容不存在');
  const cover = await coverOf(database, author.id, post.id, post.document);
  return database.inTurnOf(author.id, async (step) => {
    await showFiles(step, author.id, `post ${post.id}`, [...addressesIn(post.document.toJson()), cover]);
    return storePost(step, database.kind, author, post, cover);
  });
}

export async function storePost(
  step: Transaction<Tables>,
  kind: Database['kind'],
  author: Author,
  post: Publication,
  cover = '',
) {
  const { id, document } = post;
  const topics = topicsOf(document.blocks);
  const text = document.blocks.map(textIn).filter(Boolean);
  const content = JSON.stringify({ ...document.toJson(), id });
  const now = Date.now();
  const known = await step.selectFrom('posts').where('id', '=', id).selectAll().executeTakeFirst();
  const stays = known && known.published_at <= now && !post.at;
  const row = {
    title: [...document.title].slice(0, LONGEST_TITLE).join(''),
    summary: excerptOf(document.blocks.filter(textIn)),
    cover,
    topics: JSON.stringify(topics),
    category_id: post.categoryId ?? known?.category_id ?? null,
    version: (known?.version ?? 0) + 1,
    published_at: stays ? known.published_at : (post.at ?? now),
    updated_at: now,
  };
  const { number } = await step
    .insertInto('posts')
    .values({ id, author_id: author.id, ...row })
    .onConflict((stored) => stored.column('id').doUpdateSet(row))
    .returning('number')
    .executeTakeFirstOrThrow();
  await step
    .insertInto('post_documents')
    .values({ post_id: id, content })
    .onConflict((stored) => stored.column('post_id').doUpdateSet({ content }))
    .execute();
  await indexPost(step, kind, number, [document.title, ...topics, author.nickname, ...text].join('\n'));
  return { version: String(row.version), published_at: new Date(row.published_at).toISOString() };
}

const textIn = (block: PostBlock) => (isTextBlock(block) ? plainText(block).trim() : '');

function topicsOf(blocks: readonly PostBlock[]): string[] {
  const names = blocks.flatMap((block) => {
    if (block.kind === 'topic') return [block.topicName];
    return isTextBlock(block) ? block.runs.flatMap(({ topicName }) => topicName ?? []) : [];
  });
  return [...new Set(names)].filter((name) => name.length <= LONGEST_TOPIC).slice(0, MOST_TOPICS);
}
