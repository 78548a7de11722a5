import { randomUUID } from 'node:crypto';
import { fileTypeFromBuffer } from 'file-type';
import { type Context, Hono } from 'hono';
import { type SelectQueryBuilder, sql } from 'kysely';
import { limitBody, Refusal, readBody, textOf } from '../backend/reply';
import type { Database } from '../database';
import type { Tables } from '../tables';
import { addressOf, ownsDocument, pathFor } from './document_files';
import type { ContentParts } from './requests';

const LARGEST_FILE = 20 * 1024 * 1024;
const FORM_AROUND_IT = 10_000;

/** What files may hold, by what is found in them, and the type they are served with. Phones record into MP4. */
const TYPES: Record<string, string> = {
  'image/jpeg': 'image/jpeg',
  'image/png': 'image/png',
  'image/gif': 'image/gif',
  'image/webp': 'image/webp',
  'audio/mpeg': 'audio/mpeg',
  'audio/aac': 'audio/aac',
  'audio/x-m4a': 'audio/mp4',
  'audio/mp4': 'audio/mp4',
  'video/mp4': 'audio/mp4',
  'audio/ogg': 'audio/ogg',
  'audio/wav': 'audio/wav',
  'audio/flac': 'audio/flac',
};

/** Takes the pictures and recordings of posts: small ones in a form, large ones by themselves. */
export function uploadRoutes({ database, visitors }: ContentParts) {
  const routes = new Hono();

  async function demandOwn(c: Context) {
    const { user } = await visitors.signedIn(c);
    const id = c.req.param('id')!;
    if (!(await ownsDocument(database, user.id, id))) throw new Refusal(404, '内容不存在');
    return { document_id: id, user_id: user.id };
  }

  routes.post(
    '/post/:id/assets',
    async (c, next) => {
      await demandOwn(c); // before anything of the file is read
      await next();
    },
    limitOf(LARGEST_FILE + FORM_AROUND_IT),
    async (c) => {
      const owner = await demandOwn(c);
      const { file, placeholder } = await c.req.parseBody();
      if (!(file instanceof File)) throw new Refusal(400, '没有收到文件');
      const bytes = Buffer.from(await file.arrayBuffer());
      const path = pathFor(owner.document_id);
      await database
        .insertInto('files')
        .values({ ...owner, path, type: await typeOf(bytes), bytes })
        .execute();
      return c.json({ url: addressOf(path), object_key: path, placeholder });
    },
  );

  routes.post('/post/:id/assets/presigned', limitOf(FORM_AROUND_IT), async (c) => {
    const owner = await demandOwn(c);
    const { placeholder } = await c.req.parseBody();
    const [path, key] = [pathFor(owner.document_id), randomUUID()];
    await database
      .insertInto('files')
      .values({ ...owner, path, upload_key: key, type: '', bytes: Buffer.alloc(0) })
      .execute();
    return c.json({ upload_url: `/api/content/uploads/${key}`, object_key: path, placeholder });
  });

  routes.put('/uploads/:key', limitOf(LARGEST_FILE), async (c) => {
    const waiting = database.selectFrom('files').where('upload_key', '=', c.req.param('key'));
    if (!(await waiting.select('path').executeTakeFirst())) throw new Refusal(404, '上传地址已失效');
    const bytes = Buffer.from(await c.req.arrayBuffer());
    await database
      .updateTable('files')
      .set({ bytes, type: await typeOf(bytes), upload_key: null })
      .where('upload_key', '=', c.req.param('key'))
      .execute();
    return c.json({});
  });

  routes.post('/post/:id/assets/complete', limitOf(FORM_AROUND_IT), async (c) => {
    const { user_id } = await demandOwn(c);
    const path = textOf(await readBody(c), 'object_key') ?? '';
    const file = await database
      .selectFrom('files')
      .where('path', '=', path)
      .where('user_id', '=', user_id)
      .where('upload_key', 'is', null)
      .select('path')
      .executeTakeFirst();
    if (!file) throw new Refusal(400, '文件还没有上传');
    return c.json({ url: addressOf(path) });
  });

  return routes;
}

const limitOf = (maxSize: number) => limitBody(maxSize, '文件过大，请选择小于20MB的文件');

async function typeOf(bytes: Buffer): Promise<string> {
  const found = await fileTypeFromBuffer(bytes).catch(() => undefined);
  const type = TYPES[found?.mime.split(';')[0] ?? ''];
  if (!type) throw new Refusal(400, '不支持的文件格式');
  return type;
}

/** Serves pictures and recordings, whole or in parts: some browsers play no sound without. */
export function assetFiles(database: Database) {
  const routes = new Hono();
  routes.get('/content/content/post/:id/assets/:name', async (c) => {
    const { id, name } = c.req.param();
    const file = database.selectFrom('files').where('path', '=', pathFor(id, name)).where('upload_key', 'is', null);
    const found = await file.select(['type', sql<number>`length(bytes)`.as('size')]).executeTakeFirst();
    if (!found) return c.json({ code: 404, message: '文件不存在' }, 404);
    const { type, size } = found;
    const headers = {
      'Content-Type': type,
      'Cache-Control': 'private, max-age=31536000, immutable',
      'Content-Security-Policy': 'sandbox',
      'X-Content-Type-Options': 'nosniff',
      'Accept-Ranges': 'bytes',
    };
    const range = rangeIn(c.req.header('Range'), size);
    if (!range) return c.body(await bytesOf(file, 0, size), 200, headers);
    const [first, last] = range;
    if (first > last) return c.body(null, 416, { 'Content-Range': `bytes */${size}` });
    return c.body(await bytesOf(file, first, last - first + 1), 206, {
      ...headers,
      'Content-Range': `bytes ${first}-${last}/${size}`,
    });
  });
  return routes;
}

function rangeIn(header: string | undefined, size: number): [first: number, last: number] | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!from && !to) return undefined;
  if (!from) return [Math.max(0, size - Number(to)), size - 1];
  return [Number(from), to ? Math.min(Number(to), size - 1) : size - 1];
}

async function bytesOf(file: SelectQueryBuilder<Tables, 'files', object>, from: number, length: number) {
  const part = sql<Buffer>`substr(bytes, ${from + 1}, ${length})`.as('part');
  const found = await file.select(part).executeTakeFirst();
  return new Uint8Array(found?.part ?? []);
}
