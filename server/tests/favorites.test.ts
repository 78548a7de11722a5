import { expect, test } from 'vitest';
import { anna, berta, publishPost } from './test_community';

test('saves favorites in folders of their owner, and creates a permanent default folder on demand', async () => {
  const id = await publishPost(anna, '收藏');
  const addFavorite = (folder = '') =>
    berta.request('POST', `/content/posts/${id}/favorite${folder}`);
  const [{ folder_id: usual }] = await Promise.all([addFavorite(), addFavorite()]);
  const folder = await berta.request('POST', '/content/favorite-folders', { name: ' 卦例 ' });
  await addFavorite(`?folder_id=${folder.folder_id}`);
  await anna.request('DELETE', `/content/posts/${id}/favorite`); // which removes only her own
  const status = () => berta.request('GET', `/content/posts/${id}/favorite/status`);
  expect(await status()).toEqual({ is_favorited: true, folder_ids: [usual, folder.folder_id] });
  expect((await anna.request('GET', `/content/posts/${id}/favorite/status`)).is_favorited).toBe(
    false,
  );
  const path = `/content/favorite-folders/${folder.folder_id}`;
  expect((await berta.request('GET', `${path}/posts`)).items).toEqual([
    expect.objectContaining({ id, favorites: 1 }),
  ]);

  expect([
    (await anna.request('GET', `${path}/posts`)).code,
    (await anna.request('DELETE', path)).code,
  ]).toEqual([404, 404]);
  expect((await berta.request('DELETE', `/content/favorite-folders/${usual}`)).code).toBe(400);
  expect(
    (await berta.request('POST', '/content/favorite-folders', { name: '长'.repeat(31) })).code,
  ).toBe(400);
  await berta.request('DELETE', path);
  const { folders } = await berta.request('GET', '/content/favorite-folders');
  expect(folders).toEqual([
    expect.objectContaining({ name: '默认收藏夹', is_default: true, post_count: 1 }),
  ]);
  await berta.request('DELETE', `/content/posts/${id}/favorite?folder_id=${usual}`);
  expect(await status()).toEqual({ is_favorited: false, folder_ids: [] });
});
