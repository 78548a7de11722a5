import { expect, test, vi } from 'vitest';
import { config } from '../../app/config';
import { WAITS } from '../../app/net/across_networks';
import { CarouselState } from './carousel_state';

WAITS.fill(0); // there is no network to wait for

test('pictures lead to the product site until the network brings what is published', async () => {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('fetch', vi.fn().mockRejectedValue(new TypeError('no network')));
  config.productSite = 'https://product.test';
  const carousel = new CarouselState();
  await carousel.start();
  expect(carousel.slides?.map(({ address }) => address)).toEqual(Array(3).fill('https://product.test'));

  vi.stubGlobal('fetch', async () => Response.json({ url: 'https://published.test' }));
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => carousel.slides?.[2].address).toBe('https://published.test');
});
