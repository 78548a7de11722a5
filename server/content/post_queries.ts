import type { Context } from 'hono';
import { type SelectQueryBuilder, sql } from 'kysely';
import { now } from '../clock';
import type { Database } from '../database/database';
import type { Tables } from '../database/tables';
import { categoryNames } from './categories';
import { avatarUrl, integerQuery, toIsoTime } from './route_helpers';

/** Any selection of posts, each with the time that it is sorted by. */
type Listing = SelectQueryBuilder<Tables, never, { id: string; time: number }>;

interface Page {
  limit: number;
  offset?: number;
  /** The `next_cursor` of the previous page. */
  cursor?: string;
}

/** Returns the page that a request asks for. */
export const parsePage = (c: Context): Page => ({
  limit: integerQuery(c, 'limit', 20, 50),
  offset: integerQuery(c, 'offset', 0, 100_000),
  cursor: c.req.query('cursor'),
});

/**
 * Returns a page of posts, newest first. The next page begins after the last post of this one, even
 * if others are published or deleted in between.
 */
export async function loadPostPage(
  database: Database,
  listing: Listing,
  { limit, offset = 0, cursor }: Page,
  reader: number,
) {
  const [, time, lastId] = /^(\d{1,15})\.([\w-]+)$/.exec(cursor ?? '') ?? [];
  let rows = database.selectFrom(listing.as('listed')).selectAll();
  if (time) {
    // The first condition is redundant, but SQLite can seek by one column only.
    rows = rows
      .where('time', '<=', Number(time))
      .where(sql<boolean>`(time, id) < (${Number(time)}, ${lastId})`);
  } else {
    rows = rows.offset(offset);
  }
  const found = await rows
    .orderBy('time', 'desc')
    .orderBy('id', 'desc')
    .limit(limit + 1)
    .execute();
  const shown = found.slice(0, limit);
  const last = found.length > limit ? shown.at(-1) : undefined;
  return {
    items: await loadPosts(
      database,
      shown.map(({ id }) => id),
      reader,
    ),
    has_more: !!last,
    next_cursor: last ? `${last.time}.${last.id}` : null,
  };
}

export async function countPosts(database: Database, listing: Listing): Promise<number> {
  const { total } = await database
    .selectFrom(listing.as('listed'))
    .select((listed) => listed.fn.countAll<number>().as('total'))
    .executeTakeFirstOrThrow();
  return total;
}

/**
 * Whether the time of a post has come, or had come when it was last changed: setting the clock back
 * hides nothing. The plus keeps SQLite from seeking by the current time, so that it seeks by the
 * time at which a page begins.
 */
export const isPublished = () =>
  sql<boolean>`(+published_at <= ${now()} OR published_at <= posts.updated_at)`;

export const publishedPosts = (database: Database) =>
  database.selectFrom('posts').where(isPublished()).select(['posts.id', 'published_at as time']);

/** Loads posts as a reader sees them, in the order of their ids. */
export async function loadPosts(database: Database, ids: string[], reader: number) {
  if (!ids.length) return [];
  const rows = await postsFor(database, reader).where('posts.id', 'in', ids).execute();
  const posts = new Map(rows.map((row) => [row.id, postJson(row)]));
  return ids.flatMap((id) => posts.get(id) ?? []);
}

/** Counts the rows of likes, comments and favorites, so that the numbers are always right. */
const postsFor = (database: Database, reader: number) =>
  database
    .selectFrom('posts')
    .innerJoin('users', 'users.id', 'author_id')
    .select([
      'posts.id',
      'author_id',
      'nickname',
      'avatar',
      'title',
      'summary',
      'cover',
      'topics',
      'category_id',
    ])
    .select(['views', 'version', 'published_at', 'posts.updated_at'])
    .select([
      sql<number>`(SELECT count(*) FROM post_likes WHERE post_id = posts.id)`.as('likes'),
      sql<number>`(SELECT count(*) FROM comments WHERE post_id = posts.id AND deleted_at IS NULL)`.as(
        'comments',
      ),
      sql<number>`(SELECT count(DISTINCT user_id) FROM favorites WHERE post_id = posts.id)`.as(
        'favorites',
      ),
      sql`EXISTS (SELECT 1 FROM post_likes WHERE post_id = posts.id AND user_id = ${reader})`.as(
        'has_liked',
      ),
      sql`EXISTS (SELECT 1 FROM favorites WHERE post_id = posts.id AND user_id = ${reader})`.as(
        'is_favorited',
      ),
    ]);

type PostRow = Awaited<ReturnType<ReturnType<typeof postsFor>['execute']>>[number];

function postJson({ author_id, nickname, avatar, cover, topics, category_id, ...post }: PostRow) {
  return {
    ...post,
    cover_url: cover || null,
    author: { id: String(author_id), nickname, avatar: avatarUrl(avatar) },
    category_id: category_id === null ? null : String(category_id),
    category_name: category_id === null ? null : categoryNames.get(category_id),
    tags: JSON.parse(topics) as string[],
    published_at: toIsoTime(post.published_at),
    updated_at: toIsoTime(post.updated_at),
    has_liked: !!post.has_liked,
    is_favorited: !!post.is_favorited,
  };
}
