import sharp from 'sharp';
import { expect, test } from 'vitest';
import {
  anna,
  backend,
  berta,
  documentOf,
  idsOf,
  type Person,
  publishPost,
  signUp,
} from './test_community';
import { ISO_TIME } from './test_server';

test('publishes the built-in articles in a new community, newest first', async () => {
  const { items, has_more } = await anna.request('GET', '/content/posts?sort=latest&limit=4');
  expect([items.length, has_more, items[0].author.nickname]).toEqual([4, true, 'Lumivar']);
  const { id } = items[0];
  const page = await fetch(
    `${backend.url}/files/content/content/post/${id}/published/1/content.json`,
  );
  expect((await page.json()).blocks.length).toBeGreaterThan(3);
});

test('compresses lists and texts, and lets browsers neither cache nor reinterpret them', async () => {
  const id = await publishPost(anna, '长文', '字'.repeat(2000));
  const paths = [
    '/api/content/posts',
    `/files/content/content/post/${id}/published/1/content.json`,
  ];
  for (const path of paths) {
    const { body, headers } = await fetch(backend.url + path, {
      headers: { Authorization: `Bearer ${anna.token}`, 'Accept-Encoding': 'gzip' },
    });
    expect(Object.fromEntries(headers), path).toMatchObject({
      'cache-control': 'no-store',
      'content-encoding': 'gzip',
      vary: 'Accept-Encoding',
      'x-content-type-options': 'nosniff',
    });
    await body?.cancel();
  }
  const product = await fetch(`${backend.url}/product?id=calendar`);
  expect(product.headers.get('content-security-policy')).toMatch(
    /^default-src 'none';.*script-src 'self';/,
  );
});

test('neither repeats nor skips a post between pages while others are published and deleted', async () => {
  const author = await signUp();
  const ids: string[] = [];
  for (let i = 0; i < 6; i++) ids.unshift(await publishPost(author, `第${i}篇`));
  const page = (cursor = '', offset = 0) =>
    author.request(
      'GET',
      `/content/posts?limit=3&user_id=${author.id}&offset=${offset}&cursor=${cursor}`,
    );
  const first = await page();
  for (const title of ['新的', '更新的']) await publishPost(author, title);
  await author.request('DELETE', `/content/posts/${ids[0]}`);
  const second = await page(first.next_cursor, 3);
  expect([first, second].flatMap(({ items }) => idsOf(items))).toEqual(ids);
  expect([second.has_more, second.next_cursor]).toEqual([false, null]);
});

test('counts concurrent likes of two users twice, repeated likes once, and notifies the author once per user', async () => {
  const id = await publishPost(anna, '点赞');
  const like = (person: Person) => person.request('POST', `/content/posts/${id}/like`);
  const responses = await Promise.all([like(anna), like(berta), like(berta)]);
  expect(responses).toEqual(responses.map(() => ({ has_liked: true })));
  const listed = async (reader: Person) =>
    (await reader.request('GET', `/content/posts?user_id=${anna.id}&limit=1`)).items[0];
  expect(await listed(berta)).toMatchObject({ id, likes: 2, has_liked: true });

  const notify = (sender: Person, type = 'like') =>
    sender.request(
      'POST',
      `/notifications/${type}?userId=${anna.id}&senderId=${sender.id}&postId=${id}`,
    );
  // It didn't happen.
  for (const type of ['favorite', 'follow']) expect((await notify(berta, type)).data).toBe(false);
  await Promise.all([notify(berta), notify(berta), notify(anna)]);
  const received = async () =>
    (await anna.request('GET', `/notifications?userId=${anna.id}`)).data.notifications;
  const read = async (reader: Person, which: string) =>
    (await reader.request('PUT', `/notifications/${which}?userId=${reader.id}`)).data;
  const [{ notificationId }] = await received();
  expect([await read(berta, `${notificationId}/read`), await read(berta, 'read-all')]).toEqual([
    false,
    true,
  ]);
  expect(await received()).toEqual([
    expect.objectContaining({ type: 'like', isRead: 0, senderId: berta.id }),
  ]);
  await read(anna, 'read-all');
  expect(await received()).toEqual([expect.objectContaining({ isRead: 1 })]);
  await berta.request('DELETE', `/content/posts/${id}/like`);
  expect(await listed(berta)).toMatchObject({ likes: 1, has_liked: false });
});

test('describes a post, its comments and what its author gets to know of them', async () => {
  const author = await signUp();
  const reader = await signUp();
  const nickname = `安娜${author.id}`;
  await author.request('PUT', '/user/profile/update', { nickname });
  const image = sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } }).png();
  const form = new FormData();
  form.append('avatar', new Blob([new Uint8Array(await image.toBuffer())]));
  const avatar = `/files/user/${(await author.request('POST', '/user/avatar', form)).data.object_key}`;
  const { nickname: readerName } = (await reader.request('GET', '/user/profile')).data.user_profile;
  const id = await publishPost(author, '长'.repeat(60), '正文', { category_ids: [10] });
  await reader.request('POST', `/content/posts/${id}/like`);
  const { folder_id } = await reader.request('POST', `/content/posts/${id}/favorite`);
  const commentBy = (person: Person, content: string, parent_cid: number | null = null) =>
    person.request('POST', `/content/post/${id}/comments`, { content, parent_cid });
  const comment = await commentBy(reader, '好');
  const reply = await commentBy(author, '谢', comment.id);
  await reader.request('POST', `/follow/${author.id}`);
  for (const type of ['like', 'follow', 'favorite']) {
    await reader.request(
      'POST',
      `/notifications/${type}?userId=${author.id}&senderId=${reader.id}&postId=${id}`,
    );
  }
  const time = expect.stringMatching(ISO_TIME);
  const authorInfo = { id: author.id, nickname, avatar };
  const readerInfo = { id: reader.id, nickname: readerName, avatar: null };
  const described = {
    id,
    title: '长'.repeat(60),
    summary: '正文',
    cover_url: null,
    author: authorInfo,
    tags: [],
    category_id: '10',
    category_name: '出行',
    published_at: time,
    updated_at: time,
    version: 1,
    views: 0,
    likes: 1,
    comments: 2,
    favorites: 1,
    has_liked: true,
    is_favorited: true,
  };
  const { items } = await reader.request('GET', '/content/posts?category_id=10&limit=1');
  expect(items).toEqual([described]);
  const found = await reader.request('GET', `/posts/search?keyword=${'长'.repeat(30)}`);
  expect(found.data).toEqual({ posts: [described], pagination: { currentPage: 0, totalPages: 1 } });
  const [listed] = (await reader.request('GET', `/posts/user/${author.id}`)).data.posts;
  expect(listed).toMatchObject({ postId: id, publishedAt: time, likeCount: 1, popularityCount: 0 });
  expect(
    (await reader.request('GET', `/content/favorite-folders/${folder_id}/posts`)).items,
  ).toEqual([described]);
  expect(await author.request('GET', `/content/post/${id}/meta`)).toEqual({
    ...described,
    version: '1',
    views: 1,
    has_liked: false,
    is_favorited: false,
    published: time,
    user_id: author.id,
  });

  const plain = {
    created_at: time,
    likes: 0,
    replies: 0,
    has_liked: false,
    reply_to_cid: null,
    reply_to_name: null,
  };
  const answers = [
    { ...plain, id: reply.id, content: '谢', parent_cid: comment.id, user: authorInfo },
  ];
  expect((await author.request('GET', `/content/post/${id}/comments`)).items).toEqual([
    {
      ...plain,
      id: comment.id,
      content: '好',
      parent_cid: null,
      user: readerInfo,
      replies: 1,
      answers,
    },
  ]);
  expect((await reader.request('GET', `/follow/following?userId=${reader.id}`)).data).toEqual([
    {
      id: Number(author.id),
      followedId: author.id,
      followed: { userId: author.id, nickname, avatar },
    },
  ]);
  const { notifications } = (await author.request('GET', `/notifications?userId=${author.id}`))
    .data;
  const unread = {
    notificationId: expect.any(String),
    isRead: 0,
    createTime: time,
    senderId: reader.id,
  };
  const title = `“${'长'.repeat(60)}”`;
  expect(notifications).toEqual([
    {
      ...unread,
      type: 'favorite',
      title: '帖子被收藏',
      relatedId: id,
      content: `${readerName}收藏了您的帖子${title}`,
    },
    {
      ...unread,
      type: 'follow',
      title: '新增粉丝',
      relatedId: null,
      content: `${readerName}关注了您`,
    },
    {
      ...unread,
      type: 'like',
      title: '收到新的点赞',
      relatedId: id,
      content: `${readerName}赞了您的帖子${title}`,
    },
  ]);
});

test('continues each list on its second page', async () => {
  const author = await signUp();
  const nickname = `翻页${author.id}`;
  await author.request('PUT', '/user/profile/update', { nickname });
  const { id: folder } = await author.request('POST', '/content/favorite-folders', {
    name: '卦例',
  });
  const ids: string[] = [];
  for (const title of ['甲', '乙', '丙']) {
    ids.unshift(await publishPost(author, title));
    await author.request('POST', `/content/posts/${ids[0]}/favorite?folder_id=${folder}`);
    await berta.request('POST', `/content/posts/${ids[0]}/like`);
    await berta.request(
      'POST',
      `/notifications/like?userId=${author.id}&senderId=${berta.id}&postId=${ids[0]}`,
    );
  }
  const lists: Record<
    string,
    (response: Awaited<ReturnType<Person['request']>>) => { id?: string; relatedId?: string }[]
  > = {
    [`/content/posts?user_id=${author.id}&limit=2&offset=`]: ({ items }) => items,
    [`/content/favorite-folders/${folder}/posts?limit=2&offset=`]: ({ items }) => items,
    [`/posts/user/${author.id}?size=2&page=`]: ({ data }) => data.posts,
    [`/posts/search?keyword=${nickname}&size=2&page=`]: ({ data }) => data.posts,
    [`/notifications?userId=${author.id}&size=2&page=`]: ({ data }) => data.notifications,
  };
  for (const [path, itemsIn] of Object.entries(lists)) {
    const pages = [0, path.endsWith('page=') ? 1 : 2].map((start) =>
      author.request('GET', path + start),
    );
    const shown = (await Promise.all(pages)).map((page) =>
      itemsIn(page).map((item) => item.relatedId ?? item.id),
    );
    expect([path, shown]).toEqual([path, [ids.slice(0, 2), ids.slice(2)]]);
  }
  const pagination = async (page: number) =>
    (await author.request('GET', `/posts/search?keyword=${nickname}&size=2&page=${page}`)).data
      .pagination;
  expect([await pagination(0), await pagination(1)]).toEqual([
    { currentPage: 0, totalPages: 2 },
    { currentPage: 1, totalPages: 2 },
  ]);
});

test('omits images of other hosts from lists', async () => {
  const image = {
    id: 'a',
    type: 'image',
    position: 0,
    content: { url: 'https://example.com/huge.png' },
  };
  const { id } = await anna.request('POST', '/content/post/draft', documentOf('旧图', '一'));
  await anna.request('POST', `/content/post/${id}/publish`, { title: '旧图', blocks: [image] });
  const { items } = await berta.request('GET', `/content/posts?user_id=${anna.id}&limit=1`);
  expect(items).toEqual([expect.objectContaining({ id, cover_url: null })]);
});
