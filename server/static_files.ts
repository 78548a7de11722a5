import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip as gzipCompress } from 'node:zlib';
import { serveStatic } from '@hono/node-server/serve-static';
import { type Handler, Hono } from 'hono';
import { except } from 'hono/combine';
import { compress } from 'hono/compress';
import { etag } from 'hono/etag';
import { secureHeaders } from 'hono/secure-headers';
import { getMimeType } from 'hono/utils/mime';
import type { Settings } from './settings';

const brotli = promisify(brotliCompress);
const gzip = promisify(gzipCompress);
const FOR_GOOD = 'public, max-age=31536000, immutable';

/** The built application. Every address that names no file is a page of the application. */
export function staticFiles({ webFolder, hosts }: Settings) {
  const files = new Hono();
  if (!existsSync(join(webFolder, 'index.html'))) {
    return files.get('*', (c) => c.text('The application is not built yet: run "npm start".', 503));
  }
  files.onError((error, c) => {
    // A part was asked for that begins behind the end of the file.
    if ((error as NodeJS.ErrnoException).code === 'ERR_OUT_OF_RANGE') return c.body(null, 416);
    console.error(error);
    return c.text('Internal server error', 500);
  });
  // Pages that the application brings along stand in a frame of it; it does not itself stand in any.
  files.use('/assets/*', contentPolicy("'self'", hosts.asset));
  files.use(except('/assets/*', contentPolicy("'none'", hosts.asset)));
  files.get('/assets/:name{[\\w.-]+\\.(?:js|css|json)}', compressedOnce(join(webFolder, 'assets')));
  files.use('/assets/*', serveStatic({ root: webFolder, onFound: keepFor(FOR_GOOD) }));
  files.get('/assets/*', (c) => c.text('Not found', 404));
  files.use(compress(), etag());
  files.use(serveStatic({ root: webFolder, onFound: keepFor('no-cache') }));
  files.get('*', serveStatic({ root: webFolder, path: 'index.html', onFound: keepFor('no-cache') }));
  return files;
}

const encoders = {
  br: (content: Buffer) => brotli(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
  gzip: (content: Buffer) => gzip(content),
};

/** Scripts and styles, each compressed at its first request only: their names change with their content. */
function compressedOnce(folder: string): Handler {
  const kept = new Map<string, Promise<Buffer>>();
  return async (c, next) => {
    const file = join(folder, c.req.param('name')!);
    const accepted = c.req.header('Accept-Encoding') ?? '';
    const encoding = (['br', 'gzip'] as const).find((name) => accepted.includes(name));
    const key = `${file} ${encoding}`;
    if (!encoding || !(kept.has(key) || existsSync(file))) return next();
    const content = kept.get(key) ?? readFile(file).then(encoders[encoding]);
    kept.set(key, content);
    content.catch(() => kept.delete(key));
    return c.body(new Uint8Array(await content), 200, {
      'Content-Type': getMimeType(file)!,
      'Content-Encoding': encoding,
      Vary: 'Accept-Encoding',
      'Cache-Control': FOR_GOOD,
    });
  };
}

const keepFor = (rule: string) => (_path: string, c: { header(name: string, value: string): void }) =>
  c.header('Cache-Control', rule);

/** Scripts come from here only, so that nothing foreign can read the tokens which the page keeps. */
function contentPolicy(frameAncestors: string, assetHost?: string) {
  const media = ["'self'", 'data:', 'blob:', ...(assetHost ? [new URL(assetHost).origin] : [])];
  return secureHeaders({
    strictTransportSecurity: false,
    xFrameOptions: false, // the policy says it
    contentSecurityPolicy: {
      defaultSrc: ["'self'"],
      scriptSrc: ["'self'"],
      styleSrc: ["'self'", "'unsafe-inline'"],
      imgSrc: media,
      mediaSrc: media,
      fontSrc: ["'self'", 'data:'],
      connectSrc: ["'self'"],
      workerSrc: ["'self'"],
      manifestSrc: ["'self'"],
      frameSrc: ["'self'", 'https:'],
      frameAncestors: [frameAncestors],
      objectSrc: ["'none'"],
      baseUri: ["'none'"],
      formAction: ["'self'"],
    },
  });
}
