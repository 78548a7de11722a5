import { readFile } from 'node:fs/promises';
import { Hono } from 'hono';

/** Link targets of the images on the home page, in their order. */
const TARGETS = ['calendar', 'trigrams', 'compass'];

/** Serves the images of the home page as an asset host would. */
export function carouselFileRoutes() {
  const routes = new Hono();
  // The encoded slashes are part of the names.
  routes.get('/content/:name{carousel%2F[123]%2Furl\\.json}', (c) =>
    c.json({ url: `/product?id=${TARGETS[slotOf(c.req.path)]}` }),
  );
  routes.get('/content/:name{carousel%2F[123]%2Fimage\\.png}', async (c) => {
    const image = await readFile(`server/backend/carousel/${slotOf(c.req.path) + 1}.webp`);
    return c.body(new Uint8Array(image), 200, {
      'Content-Type': 'image/webp',
      'Cache-Control': 'max-age=3600',
    });
  });
  return routes;
}

const slotOf = (path: string) => Number(/carousel%2F(\d)/.exec(path)?.[1]) - 1;
