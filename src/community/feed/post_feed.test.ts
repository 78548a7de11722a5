import { expect, test, vi } from 'vitest';
import { createPosts, numericIdsOf } from '../../../scripts/test_kit/posts';
import { PostFeed } from './post_feed';

test('loads the page after the last one, skips duplicates and stops after the final page', async () => {
  const load = vi
    .fn()
    .mockResolvedValueOnce({ posts: createPosts(9, 8, 7), hasMore: true, cursor: 'a', total: 5 })
    .mockRejectedValueOnce(new Error('network'))
    .mockResolvedValueOnce({ posts: createPosts(7, 6), hasMore: true, cursor: 'b', total: 5 })
    .mockResolvedValueOnce({ posts: createPosts(5), hasMore: false, total: 5 })
    .mockResolvedValueOnce({ posts: createPosts(19, 18), hasMore: true, total: 15 });
  const feed = new PostFeed(load);
  feed.start();
  feed.start();
  await expect.poll(() => feed.posts).toHaveLength(3);
  await feed.loadMore();
  expect(feed.loadMoreFailed).toBe(true);
  await Promise.all([feed.loadMore(), feed.loadMore()]);
  await feed.loadMore();
  await feed.loadMore();
  const second = { offset: 3, cursor: 'a' }; // requested twice
  expect(load.mock.calls.flat()).toEqual([
    { offset: 0 },
    second,
    second,
    { offset: 5, cursor: 'b' },
  ]);
  expect(numericIdsOf(feed.posts)).toEqual([9, 8, 7, 6, 5]);
  await feed.refresh();
  // There are others between them and the old pages.
  expect([numericIdsOf(feed.posts), feed.total]).toEqual([[19, 18], 15]);
});

test('ends the list when a server keeps sending the same posts', async () => {
  const [p1, p2] = createPosts(1, 2);
  const feed = new PostFeed(async () => ({ posts: [p1, p2], hasMore: true, total: 2 }));
  await feed.refresh();
  expect(feed.hasMore).toBe(true);
  await feed.loadMore();
  expect([numericIdsOf(feed.posts), feed.hasMore]).toEqual([[1, 2], false]);
});

test('ignores a page that arrives after the list was refreshed', async () => {
  let respond = (_: object) => {};
  const load = vi
    .fn()
    .mockResolvedValueOnce({ posts: createPosts(2), hasMore: true })
    .mockReturnValueOnce(new Promise((resolve) => (respond = resolve)))
    .mockResolvedValueOnce({ posts: createPosts(3, 2), hasMore: false });
  const feed = new PostFeed(load);
  await feed.refresh();
  const more = feed.loadMore();
  await feed.refresh();
  respond({ posts: createPosts(1), hasMore: true });
  await more;
  expect(numericIdsOf(feed.posts)).toEqual([3, 2]);
});

test('adds the newest posts on revalidation and keeps the pages that were loaded before', async () => {
  const [p1, p2, p3, p4] = createPosts(1, 2, 3, 4);
  const load = vi
    .fn()
    .mockResolvedValueOnce({ posts: [p3, p2], hasMore: true, total: 3, cursor: 'a' })
    .mockResolvedValueOnce({ posts: [p1], hasMore: false })
    .mockResolvedValueOnce({ posts: [p4, p3], hasMore: true, total: 4 })
    .mockRejectedValueOnce(new Error('network'));
  const feed = new PostFeed(load);
  await feed.refresh();
  await feed.loadMore();
  await feed.revalidate();
  await feed.revalidate();
  expect([numericIdsOf(feed.posts), feed.total, feed.hasMore]).toEqual([[4, 3, 2, 1], 4, false]);
});
