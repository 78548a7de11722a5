// Starts a server with two users for each test file that imports this module.

import { afterAll, beforeAll, expect } from 'vitest';
import { startTestBackend, type TestBackend } from './test_server';

export interface Person {
  id: string;
  token: string;
  request: (method: string, path: string, body?: unknown) => ReturnType<typeof backend.request>;
}

export let backend: TestBackend;
export let anna: Person;
export let berta: Person;

beforeAll(async () => {
  backend = await startTestBackend();
  anna = await signUp();
  berta = await signUp();
});
afterAll(() => backend.stop());

let lastPhone = 13900139000;

export async function signUp(): Promise<Person> {
  const { access_token, user_profile } = await backend.signIn(`${++lastPhone}`);
  const request: Person['request'] = (method, path, body) =>
    backend.request(method, path, body, access_token);
  return { id: user_profile.user_id, token: access_token, request };
}

export const documentOf = (title: string, ...texts: string[]) => ({
  title,
  blocks: texts.map((text, position) => ({
    id: `${position}`,
    type: 'paragraph',
    position,
    content: { text: [{ text }] },
  })),
});

/** Publishes a post, and returns its id. */
export async function publishPost(author: Person, title: string, text = '正文', more = {}) {
  const document = documentOf(title, text);
  const { id } = await author.request('POST', '/content/post/draft', document);
  expect(
    await author.request('POST', `/content/post/${id}/publish`, { ...document, ...more }),
  ).toHaveProperty('version', '1');
  await author.request('DELETE', `/content/post/${id}/draft`);
  return id as string;
}

/** Returns the titles of the posts that a search finds. */
export async function search(keyword: string): Promise<string[]> {
  const path = `/posts/search?keyword=${encodeURIComponent(keyword)}`;
  const { posts } = (await anna.request('GET', path)).data;
  return posts.map(({ title }: { title: string }) => title);
}

export const idsOf = (rows: { id: string | number }[]) => rows.map(({ id }) => id);
