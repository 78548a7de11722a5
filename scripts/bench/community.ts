import { startServer } from '../../server/server';
import type { Benchmark } from '../bench';
import { ensureLargeCommunity } from './helpers/large_community';

const printed: string[] = [];
const settings = {
  port: 0,
  dataFolder: await ensureLargeCommunity(),
  webFolder: 'none',
  hosts: {},
};
const server = await startServer(settings, (line) => printed.push(line));

// Varies, since SMS codes are rate-limited per number.
const phone = String(13_000_000_000 + (Date.now() % 2000));
let token = '';
async function callApi(path: string, body?: object) {
  const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` };
  const response = await fetch(server.url + path, {
    method: body ? 'POST' : 'GET',
    headers,
    body: JSON.stringify(body),
  });
  return response.json();
}
const login = { login_type: 'sms-code', phone };
await callApi('/api/user/login', login);
token = (await callApi('/api/user/login', { ...login, code: printed.at(-1)?.slice(-6) })).data
  .access_token;
const page = await callApi('/api/content/posts');
const { id } = page.items.at(-1);

const search = (keyword: string) => () =>
  callApi(`/community/api/posts/search?keyword=${encodeURIComponent(keyword)}`);

export const benchmarks: Benchmark[] = [
  { name: 'first page of a feed', target: '20 ms', run: () => callApi('/api/content/posts') },
  {
    name: 'next page',
    target: '20 ms',
    run: () => callApi(`/api/content/posts?cursor=${page.next_cursor}`),
  },
  { name: 'a category', target: '20 ms', run: () => callApi('/api/content/posts?category_id=18') },
  {
    name: 'text of a post',
    target: '20 ms',
    run: () => callApi(`/files/content/content/post/${id}/published/1/content.json`),
  },
  {
    name: 'its comments',
    target: '20 ms',
    run: () => callApi(`/api/content/post/${id}/comments?limit=200`),
  },
  { name: 'search for a frequent word', target: '50 ms', run: search('八字') },
  { name: 'search for a sentence', target: '50 ms', run: search('体用分清再论生克') },
  { name: 'search without results', target: '50 ms', run: search('璇玑') },
];
