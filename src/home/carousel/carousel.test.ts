import { expect, test, vi } from 'vitest';
import { config } from '../../app/config';
import { RETRY_DELAYS_MS } from '../../app/net/retry';
import { CarouselState } from './carousel_state';

RETRY_DELAYS_MS.fill(0); // no network involved

test('links slides to the product site until the published links can be loaded', async () => {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('fetch', vi.fn().mockRejectedValue(new TypeError('no network')));
  config.productSite = 'https://product.test';
  const carousel = new CarouselState();
  await carousel.start();
  const slides = [1, 2, 3].map((slot) => ({
    imageUrl: expect.stringMatching(`carousel%2F${slot}%2Fimage.png$`),
    linkUrl: 'https://product.test',
  }));
  expect(carousel.slides).toEqual(slides);

  vi.stubGlobal('fetch', async () => Response.json({ url: 'https://published.test' }));
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => carousel.slides?.[2].linkUrl).toBe('https://published.test');
  const request = vi.fn(async () => Response.json({}, { status: 404 }));
  vi.stubGlobal('fetch', request);
  window.dispatchEvent(new Event('online'));
  expect(request).not.toHaveBeenCalled(); // nothing is missing
  config.productSite = '';
  const unlinked = new CarouselState();
  await unlinked.start();
  expect(unlinked.slides).toEqual([]);
});
