import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import { type Handler, Hono } from 'hono';
import { except } from 'hono/combine';
import { compress } from 'hono/compress';
import { etag } from 'hono/etag';
import { secureHeaders } from 'hono/secure-headers';
import { failureOf } from './backend/reply';
import type { Settings } from './settings';

const FOR_GOOD = 'public, max-age=31536000, immutable';

/** The built application. An address that doesn't look like a file's is a page of it. */
export function staticFiles({ webFolder, hosts }: Settings) {
  const files = new Hono();
  if (!existsSync(join(webFolder, 'index.html'))) {
    return files.get('*', (c) => c.text('The application is not built yet: run "npm start".', 503));
  }
  files.onError((error, c) => {
    // A part was asked for that begins behind the end of the file.
    if ((error as NodeJS.ErrnoException).code === 'ERR_OUT_OF_RANGE') return c.body(null, 416);
    return c.text('Internal server error', failureOf(c, error).code);
  });
  // Pages that the application brings along stand in a frame of it; it does not itself stand in any.
  files.use('/assets/*', contentPolicy("'self'", hosts.asset));
  files.use(except('/assets/*', contentPolicy("'none'", hosts.asset)));
  files.use('/assets/*', serveStatic({ root: webFolder, precompressed: true, onFound: keepFor(FOR_GOOD) }));
  files.get('/assets/*', notFound);
  files.use(compress(), etag());
  files.use(serveStatic({ root: webFolder, onFound: keepFor('no-cache') }));
  files.get('/:file{.*\\.[^/]*}', notFound);
  files.get('*', serveStatic({ root: webFolder, path: 'index.html', onFound: keepFor('no-cache') }));
  return files;
}

const notFound: Handler = (c) => c.text('Not found', 404);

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
