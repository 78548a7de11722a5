import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { compress } from 'hono/compress';
import { etag } from 'hono/etag';
import { secureHeaders } from 'hono/secure-headers';
import type { Settings } from './settings';

/** The built application. Every address that names no file is a page of the application. */
export function staticFiles({ webFolder, hosts }: Settings) {
  const files = new Hono();
  if (!existsSync(join(webFolder, 'index.html'))) {
    return files.get('*', (c) => c.text('The application is not built yet: run "npm start".', 503));
  }
  files.use(compress());
  files.use(contentPolicy(hosts.asset));
  files.use('/assets/*', serveStatic({ root: webFolder, onFound: keepFor('public, max-age=31536000, immutable') }));
  files.get('/assets/*', (c) => c.text('Not found', 404));
  files.use(etag());
  files.use(serveStatic({ root: webFolder, onFound: keepFor('no-cache') }));
  files.get('*', serveStatic({ root: webFolder, path: 'index.html', onFound: keepFor('no-cache') }));
  return files;
}

const keepFor = (rule: string) => (_path: string, c: { header(name: string, value: string): void }) =>
  c.header('Cache-Control', rule);

/** Scripts come from here only, so that nothing foreign can read the tokens which the page keeps. */
function contentPolicy(assetHost?: string) {
  const media = ["'self'", 'data:', 'blob:', ...(assetHost ? [new URL(assetHost).origin] : [])];
  return secureHeaders({
    strictTransportSecurity: false,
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
      frameAncestors: ["'self'"],
      objectSrc: ["'none'"],
      baseUri: ["'none'"],
      formAction: ["'self'"],
    },
  });
}
