import { readFileSync } from 'node:fs';
import { Hono } from 'hono';

/** Products that the images on the home page link to, in their order. */
const TARGETS = ['calendar', 'trigrams', 'compass'];

/**
 * Loaded at startup, since an update may replace the files. Earlier versions load them on request,
 * from `server/backend/carousel`: that link is for servers that still run during the update.
 */
const IMAGES = TARGETS.map((_, slot) =>
  readFileSync(`server/sample_shop/carousel/${slot + 1}.webp`),
);

/** Serves the images of the home page as an asset host would. */
export function carouselFileRoutes() {
  const routes = new Hono();
  // The encoded slashes are part of the names.
  routes.get('/content/:name{carousel%2F[123]%2Furl\\.json}', (c) =>
    c.json({ url: `/product?id=${TARGETS[slotOf(c.req.path)]}` }),
  );
  routes.get('/content/:name{carousel%2F[123]%2Fimage\\.png}', (c) =>
    c.body(new Uint8Array(IMAGES[slotOf(c.req.path)]), 200, {
      'Content-Type': 'image/webp',
      'Cache-Control': 'max-age=3600',
    }),
  );
  return routes;
}

const slotOf = (path: string) => Number(/carousel%2F(\d)/.exec(path)?.[1]) - 1;
