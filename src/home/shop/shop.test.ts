import { afterEach, expect, test, vi } from 'vitest';
import { AsyncResource } from '../../app/net/async_resource';
import { RETRY_DELAYS_MS } from '../../app/net/retry';
import { courseTagFromTitle, fetchProductsByCategory, formatPrice, parseProduct } from './shop';

RETRY_DELAYS_MS.fill(0); // there is no network to wait for

afterEach(() => vi.unstubAllGlobals());

const answer = (body: unknown, status = 200) => {
  const request = vi.fn(async () => new Response(JSON.stringify(body), { status }));
  vi.stubGlobal('fetch', request);
  return request;
};

test('a product is read as far as it can be', () => {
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

test('a category is asked for by its name; a refusal means that it has no products', async () => {
  const request = answer({ code: 200, data: [{ id: 1, title: '课' }] });
  expect(await fetchProductsByCategory('进阶课')).toMatchObject([{ id: '1', title: '课' }]);
  expect(request.mock.calls[0]).toContain('/community/api/shop/products/category/%E8%BF%9B%E9%98%B6%E8%AF%BE');
  for (const refusal of [{ code: 0, data: [{ id: 1 }] }, { code: 200, data: null }, { code: 400 }]) {
    answer(refusal);
    expect(await fetchProductsByCategory('进阶课')).toEqual([]);
  }
});

test('an unreachable shop is told apart from an empty one, and can be asked again', async () => {
  vi.stubGlobal('fetch', vi.fn().mockRejectedValue(new TypeError('offline')));
  const courses = new AsyncResource(() => fetchProductsByCategory('进阶课'));
  await courses.start();
  expect(courses.failure).not.toBe('');
  answer({ code: 200, data: [] });
  await courses.start();
  expect([courses.failure, courses.value]).toEqual(['', []]);
});

test('prices lose their cents, and a title gives the sign of a missing cover', () => {
  expect([199.99, 0, -1].map(formatPrice)).toEqual(['¥199', '免费', '免费']);
  expect(['大六壬精讲', '八字与六爻', '命理学', '易'].map(courseTagFromTitle)).toEqual([
    '大六壬',
    '六爻',
    '命理',
    '易',
  ]);
});
