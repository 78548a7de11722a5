import { type Context, Hono } from 'hono';
import { sql } from 'kysely';
import { type Body, isLongerThan, numberIn, Refusal, readBody, textOf } from '../backend/reply';
import type { Database } from '../database';
import { removeRows } from '../remove_rows';
import { demandPublished } from './posts';
import { countOf, pageOf } from './read_posts';
import { type ContentParts, countIn, timeText } from './requests';

const LONGEST_NAME = 30;
const LONGEST_DESCRIPTION = 200;
const MOST_FOLDERS = 100;
const MOST_FAVORITES = 10_000;

/** Likes of posts, and the folders that users keep posts in. */
export function favoriteRoutes({ database, visitors }: ContentParts) {
  const routes = new Hono();

  routes.post('/posts/:id/like', async (c) => {
    const { user } = await visitors.signedIn(c);
    const postId = c.req.param('id');
    await demandPublished(database, postId);
    await database
      .insertInto('post_likes')
      .values({ post_id: postId, user_id: user.id, created_at: Date.now() })
      .onConflict((liked) => liked.doNothing())
      .execute();
    return c.json({ has_liked: true });
  });

  routes.delete('/posts/:id/like', async (c) => {
    const { user } = await visitors.signedIn(c);
    const postId = c.req.param('id');
    await database.deleteFrom('post_likes').where('post_id', '=', postId).where('user_id', '=', user.id).execute();
    return c.json({ has_liked: false });
  });

  routes.post('/posts/:id/favorite', async (c) => {
    const { user } = await visitors.signedIn(c);
    const postId = c.req.param('id');
    await demandPublished(database, postId);
    const { kept } = await database
      .selectFrom('favorites')
      .where('user_id', '=', user.id)
      .select(({ fn }) => fn.countAll<number>().as('kept'))
      .executeTakeFirstOrThrow();
    if (kept >= MOST_FAVORITES) throw new Refusal(400, `最多收藏 ${MOST_FAVORITES} 篇，请先取消一些`);
    const sent = c.req.query('folder_id');
    const folder = sent ? await ownFolder(user.id, sent) : await defaultFolder(database, user.id);
    await database
      .insertInto('favorites')
      .values({ folder_id: folder.id, post_id: postId, user_id: user.id, created_at: Date.now() })
      .onConflict((kept) => kept.doNothing())
      .execute();
    return c.json({ folder_id: String(folder.id) });
  });

  routes.delete('/posts/:id/favorite', async (c) => {
    const { user } = await visitors.signedIn(c);
    const folder = c.req.query('folder_id');
    const kept = database
      .deleteFrom('favorites')
      .where('post_id', '=', c.req.param('id'))
      .where('user_id', '=', user.id);
    await (folder ? kept.where('folder_id', '=', numberIn(folder)) : kept).execute();
    return c.json({});
  });

  routes.get('/posts/:id/favorite/status', async (c) => {
    const { user } = await visitors.signedIn(c);
    const kept = await database
      .selectFrom('favorites')
      .where('post_id', '=', c.req.param('id'))
      .where('user_id', '=', user.id)
      .select('folder_id')
      .execute();
    return c.json({ is_favorited: kept.length > 0, folder_ids: kept.map(({ folder_id }) => String(folder_id)) });
  });

  routes.get('/favorite-folders', async (c) => {
    const { user } = await visitors.signedIn(c);
    const folders = await foldersOf(user.id).orderBy('is_default', 'desc').orderBy('id').execute();
    return c.json({ folders: folders.map(folderJson) });
  });

  routes.post('/favorite-folders', async (c) => {
    const { user } = await visitors.signedIn(c);
    const folder = newFolderIn(await readBody(c));
    const { id } = await database.inTurnOf(user.id, async (step) => {
      const own = await step.selectFrom('folders').where('user_id', '=', user.id).select('id').execute();
      if (own.length >= MOST_FOLDERS) throw new Refusal(400, `最多创建${MOST_FOLDERS}个收藏夹`);
      const row = { ...folder, user_id: user.id, is_default: 0, created_at: Date.now() };
      return step.insertInto('folders').values(row).returning('id').executeTakeFirstOrThrow();
    });
    return c.json(folderJson(await ownFolder(user.id, String(id))));
  });

  routes.get('/favorite-folders/:fid', async (c) => c.json(folderJson((await folderIn(c)).folder)));

  routes.delete('/favorite-folders/:fid', async (c) => {
    const { folder } = await folderIn(c);
    if (folder.is_default) throw new Refusal(400, '默认收藏夹不能删除');
    await removeRows(database, 'favorites', 'post_id', sql`folder_id = ${folder.id}`);
    await database.deleteFrom('folders').where('id', '=', folder.id).execute();
    return c.json({});
  });

  routes.get('/favorite-folders/:fid/posts', async (c) => {
    const { user, folder } = await folderIn(c);
    const listing = database
      .selectFrom('favorites')
      .innerJoin('posts', 'posts.id', 'post_id')
      .where('folder_id', '=', folder.id)
      .where('published_at', '<=', Date.now()) // its author may have put it off since
      .select(['post_id as id', 'created_at as time']);
    const { cursor } = c.req.query();
    const page = { limit: countIn(c, 'limit', 20, 50), offset: countIn(c, 'offset', 0, 100_000), cursor };
    const [total, posts] = [await countOf(database, listing), await pageOf(database, listing, page, user.id)];
    return c.json({ ...posts, total });
  });

  const foldersOf = (userId: number) =>
    database
      .selectFrom('folders')
      .where('user_id', '=', userId)
      .selectAll()
      .select((folder) =>
        folder
          .selectFrom('favorites')
          .whereRef('folder_id', '=', 'folders.id')
          .select(({ fn }) => fn.countAll<number>().as('posts'))
          .as('posts'),
      );

  async function ownFolder(userId: number, id = '') {
    const folder = await foldersOf(userId).where('id', '=', numberIn(id)).executeTakeFirst();
    if (!folder) throw new Refusal(404, '收藏夹不存在');
    return folder;
  }

  async function folderIn(c: Context) {
    const { user } = await visitors.signedIn(c);
    return { user, folder: await ownFolder(user.id, c.req.param('fid')) };
  }

  type Folder = Awaited<ReturnType<typeof ownFolder>>;
  const folderJson = ({ id, name, description, posts, user_id, is_default, created_at }: Folder) => ({
    folder_id: String(id),
    id,
    name,
    description,
    is_default: is_default === 1,
    is_public: false,
    post_count: posts,
    user_id: String(user_id),
    created_at: timeText(created_at),
  });

  return routes;
}

async function defaultFolder(database: Database, userId: number) {
  const own = database.selectFrom('folders').where('user_id', '=', userId).where('is_default', '=', 1).select('id');
  const found = await own.executeTakeFirst();
  if (found) return found;
  await database
    .insertInto('folders')
    .values({ user_id: userId, name: '默认收藏夹', is_default: 1, created_at: Date.now() })
    .onConflict((made) => made.doNothing())
    .execute();
  return own.executeTakeFirstOrThrow();
}

function newFolderIn(body: Body) {
  const [name, description] = [textOf(body, 'name')?.trim() ?? '', textOf(body, 'description')?.trim()];
  if (!name || isLongerThan(LONGEST_NAME, name)) throw new Refusal(400, `名称需为1至${LONGEST_NAME}个字`);
  if (description && isLongerThan(LONGEST_DESCRIPTION, description)) {
    throw new Refusal(400, `描述最多${LONGEST_DESCRIPTION}个字`);
  }
  return { name, description };
}
