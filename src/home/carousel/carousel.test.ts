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
  expect(carousel.slides?.map(({ linkUrl }) => linkUrl)).toEqual(Array(3).fill('https://product.test'));

  vi.stubGlobal('fetch', async () => Response.json({ url: 'https://published.test' }));
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => carousel.slides?.[2].linkUrl).toBe('https://published.test');
});
