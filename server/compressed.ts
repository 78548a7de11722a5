import { promisify } from 'node:util';
import { gzip, gzipSync } from 'node:zlib';
import type { MiddlewareHandler } from 'hono';

const WORTH_IT = 1000;
const QUICK = 100_000;
const pack = promisify<Buffer, Buffer>(gzip);

/** Sends JSON compressed: most of it at once, since a way to another thread and back takes longer. */
export const compressed: MiddlewareHandler = async (c, next) => {
  await next();
  const { status, headers } = c.res;
  if (!headers.get('Content-Type')?.startsWith('application/json')) return;
  headers.set('Vary', 'Accept-Encoding');
  if (!/\bgzip\b/.test(c.req.header('Accept-Encoding') ?? '')) return;
  const text = Buffer.from(await c.res.arrayBuffer());
  const isWorthIt = text.length >= WORTH_IT;
  const body = !isWorthIt ? text : text.length < QUICK ? gzipSync(text) : await pack(text);
  if (isWorthIt) headers.set('Content-Encoding', 'gzip');
  c.res = new Response(new Uint8Array(body), { status, headers });
};
