import { afterEach, expect, test, vi } from 'vitest';
import { ApiResponse } from '../../app/net/api_response';
import { UserService } from '../../app/net/user_service';
import { ContentService } from '../content/content_service';
import { FollowService } from '../content/follow_service';
import { UserState } from './user_state';

afterEach(() => vi.restoreAllMocks());

test('shows what is known about a user until the profile arrives, which is cached for five minutes', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(FollowService, 'getFollowStats').mockRejectedValue(new Error('network'));
  const data = {
    userId: '17',
    nickname: '乙',
    avatar: '/files/b',
    bio: '易',
    followCount: 2,
    fansCount: 3,
  };
  const request = vi
    .spyOn(UserService, 'getUserProfile')
    .mockRejectedValueOnce(new Error('network'));
  request.mockResolvedValue(new ApiResponse(0, '', data));
  const open = async () => {
    const user = new UserState({ id: '17', nickname: '甲', avatar: '/files/a' });
    user.start();
    await new Promise((resolve) => setTimeout(resolve));
    user.life.end();
    const { nickname, avatar, stats, isOwn } = user;
    return { nickname, avatar, stats, isOwn };
  };
  const unknown = { following: undefined, followers: undefined };
  expect(await open()).toEqual({
    nickname: '甲',
    avatar: '/files/a',
    stats: unknown,
    isOwn: false,
  });
  const known = {
    nickname: '乙',
    avatar: '/files/b',
    stats: { following: 2, followers: 3 },
    isOwn: false,
  };
  expect(await Promise.all([open(), open()])).toEqual([known, known]);
  for (const [minutes, requests] of [
    [4, 2],
    [2, 3],
  ]) {
    vi.advanceTimersByTime(minutes * 60_000);
    await open();
    expect(request).toHaveBeenCalledTimes(requests);
  }
  vi.useRealTimers();
  const list = vi
    .spyOn(ContentService, 'getPosts')
    .mockResolvedValue({ posts: [], total: 0, hasMore: false });
  const user = new UserState({ id: '17', nickname: '甲' });
  await user.posts.refresh();
  const stats = vi
    .spyOn(FollowService, 'getFollowStats')
    .mockResolvedValue({ following: 5, followers: 6 });
  user.start();
  await expect.poll(() => user.stats.followers).toBe(6);
  stats.mockResolvedValue({ following: 5, followers: 7 });
  user.revalidate(); // when the page is shown again
  await expect.poll(() => user.stats.followers).toBe(7);
  user.life.end();
  expect(list.mock.calls).toEqual(Array(2).fill([{ offset: 0, userId: '17' }]));
});
