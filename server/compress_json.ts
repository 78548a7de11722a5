/*
 * Hono middleware that gzips JSON after the handler has run, if the client accepts it. The whole
 * body is buffered, since its size decides how it is compressed.
 */
import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import type { MiddlewareHandler } from 'hono';

const MIN_BYTES = 1000;
const MAX_SYNC_BYTES = 100_000;
const gzipAsync = promisify<Buffer, Buffer>(gzip);

/** Compresses JSON responses. Most are compressed synchronously, since a round trip to another thread takes longer. */
export const compressJson: MiddlewareHandler = async (c, next) => {
  await next();
  const { status, headers } = c.res;
  if (!headers.get('Content-Type')?.startsWith('application/json')) return;
  // Set even without compression, so that caches keep both variants apart.
  headers.set('Vary', 'Accept-Encoding');
  if (!/\bgzip\b/.test(c.req.header('Accept-Encoding') ?? '')) return;
  const text = Buffer.from(await c.res.arrayBuffer());
  const isWorthIt = text.length >= MIN_BYTES;
  // 999 bytes stay as they are, 99,999 are compressed synchronously, and 100,000 go to the thread
  // pool.
  const body = !isWorthIt ? text : text.length < MAX_SYNC_BYTES ? gzipSync(text) : await gzipAsync(text);
  if (isWorthIt) headers.set('Content-Encoding', 'gzip');
  c.res = new Response(new Uint8Array(body), { status, headers });
};
