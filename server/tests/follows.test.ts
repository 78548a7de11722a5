import { expect, test } from 'vitest';
import { anna, berta, type Person, publishPost, signUp } from './test_community';

test('lists the users that a user follows, and rejects following in the name of another', async () => {
  const follow = (target: Person, as: Person) =>
    berta.request('POST', `/follow/${target.id}?followerId=${as.id}`);
  expect([(await follow(anna, berta)).data, (await follow(berta, berta)).code]).toEqual([
    true,
    400,
  ]);
  expect((await follow(berta, anna)).code).toBe(403);
  expect(
    (await berta.request('GET', `/follow/following?userId=${berta.id}`)).data[0].followed.userId,
  ).toBe(anna.id);
  const stats = await berta.request('GET', `/follow/stats?userId=${anna.id}`);
  expect(stats.data).toEqual({ followingCount: 0, followersCount: 1 });
  await publishPost(anna, '甲');
  expect((await berta.request('GET', `/posts/user/${anna.id}`)).data.posts[0].author.userId).toBe(
    anna.id,
  );
  const other = await signUp();
  await follow(other, berta);
  await berta.request('DELETE', `/follow/${anna.id}?followerId=${berta.id}`);
  const isFollowing = async ({ id }: Person) =>
    (await berta.request('GET', `/follow/check/${id}?followerId=${berta.id}`)).data;
  expect([await isFollowing(anna), await isFollowing(other)]).toEqual([false, true]);
});
