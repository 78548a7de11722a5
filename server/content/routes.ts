import { setImmediate as nextRound } from 'node:timers/promises';
import { type Context, Hono, type MiddlewareHandler } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { sql } from 'kysely';
import type { Database } from '../database/database';
import { ApiError, toServerError } from '../errors';
import { compressJson } from '../http/compress_json';
import { limitBody } from '../http/requests';
import { FairQueue } from '../limits/fair_queue';
import { limitLargeBodies } from '../limits/large_bodies';
import type { Services } from '../services';
import { assetRoutes } from './asset_routes';
import { categoryRoutes } from './categories';
import { commentRoutes } from './comments';
import { draftRoutes } from './drafts';
import { folderRoutes } from './favorite_folders';
import { favoriteRoutes } from './favorites';
import { MissingFilesError } from './file_references';
import { postLikeRoutes } from './post_likes';
import { isPublished } from './post_queries';
import { postRoutes } from './posts';
import { PUBLISHING_DRAFT_TYPE } from './publish';
import { MAX_DOCUMENT_BYTES } from './route_helpers';
import { uploadRoutes } from './uploads';

// The files of this folder:
// - Texts: `drafts.ts` stores them, `publish.ts` turns them into posts, `post_queries.ts` lists
//   posts for readers.
// - Images and recordings: `uploads.ts` receives them, `file_storage.ts` stores the bytes,
//   `asset_routes.ts` serves them. `file_references.ts` records which text shows which file: unused
//   ones are deleted. `cover.ts` creates images for lists.
// - Search: `search_index.ts` writes and queries the index, `reindex.ts` updates it when an author
//   is renamed.
// - Actions of readers on posts: a file for each, with its routes.

/**
 * Routes for posts and everything that belongs to them. Responses are plain JSON, and errors have
 * the matching status.
 */
export function contentRoutes(services: Services) {
  const routes = new Hono();
  routes.use(compressJson);
  routes.use(async (c, next) => {
    await next();
    c.res.headers.set('Cache-Control', 'no-store');
  });
  routes.route('/', uploadRoutes(services)); // before the limit: files are larger than documents
  routes.use(limitLargeBodies(async (c) => (await services.auth.requireSession(c)).user.id));
  routes.use(limitBody(MAX_DOCUMENT_BYTES, '内容过长，请分成几篇'));
  routes.route('/', draftRoutes(services));
  routes.use(limitBody());
  for (const routesOf of [
    postRoutes,
    categoryRoutes,
    commentRoutes,
    postLikeRoutes,
    favoriteRoutes,
    folderRoutes,
  ]) {
    routes.route('/', routesOf(services));
  }
  routes.all('*', (c) => handleError(new ApiError(404, '暂不支持此操作'), c));
  routes.onError(handleError);
  return routes;
}

/**
 * Serves published posts, drafts for their author, images and recordings, under the URLs of an
 * asset host.
 */
export function contentFileRoutes({ database, auth }: Services) {
  const routes = new Hono();
  // A long text and its compressed copy take memory, and two of the threads that also read files.
  // Short ones are quick.
  const documentQueue = new FairQueue(2, nextRound);
  // Applied per route: other paths may be forwarded to a file host, whose slow or large responses
  // would block the queue.
  const queueDocument: MiddlewareHandler = (c, next) => documentQueue.run(auth.clientOf(c), next);
  const send = (c: Context, bytes: Buffer) => c.body(new Uint8Array(bytes), 200, JSON_HEADERS);
  const publishedPath = '/content/content/post/:id/published/1/content.json';
  routes.get(publishedPath, queueDocument, compressJson, async (c) => {
    const post = await database
      .selectFrom('posts')
      .innerJoin('post_documents', 'post_id', 'id')
      .where('id', '=', c.req.param('id'))
      .where(isPublished())
      .select(contentBytes(database))
      .executeTakeFirst();
    if (!post) throw new ApiError(404, '内容不存在');
    return send(c, post.bytes);
  });
  const draftPath = '/content/content/:type/:id/draft/content.json';
  routes.get(draftPath, queueDocument, compressJson, async (c) => {
    const { user } = await auth.requireSession(c);
    const { id, type } = c.req.param();
    const draft = await database
      .selectFrom('drafts')
      .where('id', '=', id)
      .where('user_id', '=', user.id)
      .where('type', 'in', typesOf(type))
      .select(contentBytes(database))
      .executeTakeFirst();
    if (!draft) throw new ApiError(404, '草稿不存在或已被删除');
    return send(c, draft.bytes);
  });
  routes.route('/', assetRoutes(database));
  routes.onError(handleError);
  return routes;
}

/**
 * Selects a stored text as bytes. Converting it to a string would take fifty times as long, and
 * block all requests.
 */
const contentBytes = ({ kind }: Database) =>
  (kind === 'sqlite'
    ? sql<Buffer>`CAST(content AS BLOB)`
    : sql<Buffer>`convert_to(content, 'UTF8')`
  ).as('bytes');

/** Returns the types of drafts in a URL: a post that is being published has a hidden draft. */
const typesOf = (type: string) => (type === 'post' ? [type, PUBLISHING_DRAFT_TYPE] : [type]);

const JSON_HEADERS = {
  'Content-Type': 'application/json',
  'Cache-Control': 'no-store',
  'X-Content-Type-Options': 'nosniff',
};

function handleError(error: Error, c: Context) {
  if (isForeignKeyViolation(error)) return c.json({ code: 404, message: '内容不存在' }, 404);
  const { code, message } = error instanceof ApiError ? error : toServerError(c, error);
  const status = code > 4000 ? 401 : code;
  const missing = error instanceof MissingFilesError ? error.missing : undefined;
  return c.json({ code, message, missing }, status as ContentfulStatusCode);
}

/** Whether the post of a new like or comment was deleted at the same moment. */
const isForeignKeyViolation = (error: Error) =>
  'code' in error && ['SQLITE_CONSTRAINT_FOREIGNKEY', '23503'].includes(String(error.code));
