import { Hono } from 'hono';
import type { Database } from '../database/database';
import { toReadableStream } from '../http/readable_stream';
import { assetPath } from './file_references';
import { readChunks } from './file_storage';

/** Serves images and recordings, whole or in ranges, without which some browsers play no sound. */
export function assetRoutes(database: Database) {
  const routes = new Hono();
  routes.get('/content/content/post/:id/assets/:name', async (c) => {
    const { id, name } = c.req.param();
    const path = assetPath(id, name);
    const file = await database
      .selectFrom('files')
      .where('path', '=', path)
      .where('upload_key', 'is', null)
      .select(['type', 'size'])
      .executeTakeFirst();
    if (!file) return c.json({ code: 404, message: '文件不存在' }, 404);
    const { type, size } = file;
    const headers = {
      'Content-Type': type,
      'Cache-Control': 'private, max-age=31536000, immutable',
      'Content-Security-Policy': 'sandbox',
      'X-Content-Type-Options': 'nosniff',
      'Accept-Ranges': 'bytes',
    };
    const range = parseRange(c.req.header('Range'), size);
    const { first, last } = range ?? { first: 0, last: size - 1 };
    if (first > last) return c.body(null, 416, { 'Content-Range': `bytes */${size}` });
    return c.body(
      toReadableStream(readChunks(database, path, first, last + 1)),
      range ? 206 : 200,
      {
        ...headers,
        'Content-Length': String(last + 1 - first),
        ...(range && { 'Content-Range': `bytes ${first}-${last}/${size}` }),
      },
    );
  });
  return routes;
}

/** Parses a range such as "bytes=100-199", "bytes=100-" or "bytes=-100" (the last 100 bytes). */
function parseRange(header: string | undefined, size: number) {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!from && !to) return undefined;
  const end = size - 1;
  if (!from) return { first: Math.max(0, size - Number(to)), last: end };
  return { first: Number(from), last: to ? Math.min(Number(to), end) : end };
}
