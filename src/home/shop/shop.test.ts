import { afterEach, expect, test, vi } from 'vitest';
import { AsyncResource } from '../../app/net/async_resource';
import { RETRY_DELAYS_MS } from '../../app/net/retry';
import { ToastService } from '../../app/ui/toast';
import { PurchasePageState } from './purchase';
import { courseTagFromTitle, fetchProductsByCategory, formatPrice, parseProduct } from './shop';

RETRY_DELAYS_MS.fill(0); // no network involved

afterEach(() => vi.unstubAllGlobals());

const respondWith = (body: unknown, status = 200) => {
  const request = vi.fn(async () => new Response(JSON.stringify(body), { status }));
  vi.stubGlobal('fetch', request);
  return request;
};

test('parses the valid fields of a product and ignores the others', () => {
  expect(parseProduct({ id: 12, price: '99', originalPrice: null, cover: '' })).toEqual({
    id: '12',
    title: '',
    price: 0,
  });
  expect(parseProduct({ id: 'a', title: '卦', price: 199.5, originalPrice: 299 })).toMatchObject({
    price: 199.5,
    originalPrice: 299,
  });
});

test('requests a category by its name and treats an error response as no products', async () => {
  const request = respondWith({ code: 200, data: [{ id: 1, title: '课' }] });
  expect(await fetchProductsByCategory('进阶课')).toMatchObject([{ id: '1', title: '课' }]);
  expect(request.mock.calls[0]).toContain(
    '/community/api/shop/products/category/%E8%BF%9B%E9%98%B6%E8%AF%BE',
  );
  for (const errorResponse of [
    { code: 0, data: [{ id: 1 }] },
    { code: 200, data: null },
    { code: 400 },
  ]) {
    respondWith(errorResponse);
    expect(await fetchProductsByCategory('进阶课')).toEqual([]);
  }
});

test('distinguishes an unreachable shop from an empty one and can be retried', async () => {
  vi.stubGlobal('fetch', vi.fn().mockRejectedValue(new TypeError('offline')));
  const courses = new AsyncResource(() => fetchProductsByCategory('进阶课'));
  await courses.start();
  expect(courses.failure).not.toBe('');
  respondWith({ code: 200, data: [] });
  await courses.start();
  expect([courses.failure, courses.value]).toEqual(['', []]);
});

test('lets the user pay again after a failure, and closes the page after a success', () => {
  vi.useFakeTimers();
  const results = [1, 2]; // one payment in five fails
  const random = vi.spyOn(crypto, 'getRandomValues').mockImplementation((values) => {
    (values as Uint32Array)[0] = results.shift()! - 1;
    return values;
  });
  const close = vi.fn();
  results.unshift(1); // for the product number
  const state = new PurchasePageState(close);
  const messages = (['error', 'success'] as const).map((type) => vi.spyOn(ToastService, type));
  for (const counts of [
    [1, 0],
    [1, 1],
  ]) {
    for (let tap = 0; tap < 2; tap++) state.pay();
    expect(state.busy).toBe(true);
    vi.advanceTimersByTime(2000);
    expect([state.busy, ...messages.map(({ mock }) => mock.calls.length)]).toEqual([
      false,
      ...counts,
    ]);
    expect(close).not.toHaveBeenCalled();
  }
  vi.advanceTimersByTime(1000);
  expect(close).toHaveBeenCalledOnce();
  random.mockRestore();
  vi.useRealTimers();
});

test('formats prices without cents and derives a tag from the title', () => {
  expect([199.99, 0, -1].map(formatPrice)).toEqual(['¥199', '免费', '免费']);
  expect(['大六壬精讲', '八字与六爻', '命理学', '易'].map(courseTagFromTitle)).toEqual([
    '大六壬',
    '六爻',
    '命理',
    '易',
  ]);
});
