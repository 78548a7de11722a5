import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import type { MiddlewareHandler } from 'hono';

const MIN_BYTES = 1000;
const MAX_SYNC_BYTES = 100_000;
const gzipAsync = promisify<Buffer, Buffer>(gzip);

/**
 * Compresses JSON responses. Most are compressed synchronously, since a round trip to another
 * thread takes longer. Uncompressed ones are sent as bytes, too: unread text takes five times as
 * much memory as `dropSlowReaders` counts.
 */
export const compressJson: MiddlewareHandler = async (c, next) => {
  await next();
  const { status, headers } = c.res;
  if (!headers.get('Content-Type')?.startsWith('application/json')) return;
  headers.set('Vary', 'Accept-Encoding');
  const acceptsGzip = /\bgzip\b/.test(c.req.header('Accept-Encoding') ?? '');
  let body: Buffer = Buffer.from(await c.res.arrayBuffer());
  if (acceptsGzip && body.length >= MIN_BYTES) {
    body = body.length < MAX_SYNC_BYTES ? gzipSync(body) : await gzipAsync(body);
    headers.set('Content-Encoding', 'gzip');
  }
  c.res = new Response(new Uint8Array(body), { status, headers });
};
