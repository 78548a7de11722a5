import { readFile } from 'node:fs/promises';
import { Hono } from 'hono';

/** Where the pictures of the home page lead, in their order. */
const TARGETS = ['calendar', 'trigrams', 'compass'];

/** The pictures of the home page as an asset host would publish them. */
export function carouselFiles() {
  const routes = new Hono();
  // The slashes in these names are part of the path as it is sent.
  routes.get('/content/:name{carousel%2F[123]%2Furl\\.json}', (c) =>
    c.json({ url: `/product?id=${TARGETS[slotOf(c.req.path)]}` }),
  );
  routes.get('/content/:name{carousel%2F[123]%2Fimage\\.png}', async (c) => {
    const image = await readFile(`server/backend/carousel/${slotOf(c.req.path) + 1}.webp`);
    return c.body(new Uint8Array(image), 200, { 'Content-Type': 'image/webp', 'Cache-Control': 'max-age=3600' });
  });
  return routes;
}

const slotOf = (path: string) => Number(/carousel%2F(\d)/.exec(path)?.[1]) - 1;
