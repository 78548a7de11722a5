import { startServer } from '../../server/server';
import type { Benchmark } from '../bench';
import { largeCommunity } from '../large_community';

const printed: string[] = [];
const settings = { port: 0, dataFolder: await largeCommunity(), webFolder: 'none', hosts: {} };
const server = await startServer(settings, (line) => printed.push(line));

const phone = String(13_000_000_000 + (Date.now() % 2000)); // another one each time, since codes are not sent often
let token = '';
async function ask(path: string, body?: object) {
  const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` };
  const reply = await fetch(server.url + path, { method: body ? 'POST' : 'GET', headers, body: JSON.stringify(body) });
  return reply.json();
}
const login = { login_type: 'sms-code', phone };
await ask('/api/user/login', login);
token = (await ask('/api/user/login', { ...login, code: printed.at(-1)?.slice(-6) })).data.access_token;
const page = await ask('/api/content/posts');
const { id } = page.items.at(-1);

const search = (keyword: string) => () => ask(`/community/api/posts/search?keyword=${encodeURIComponent(keyword)}`);

export const benchmarks: Benchmark[] = [
  { name: 'first page of a feed', target: '20 ms', run: () => ask('/api/content/posts') },
  { name: 'next page', target: '20 ms', run: () => ask(`/api/content/posts?cursor=${page.next_cursor}`) },
  { name: 'a category', target: '20 ms', run: () => ask('/api/content/posts?category_id=18') },
  {
    name: 'text of a post',
    target: '20 ms',
    run: () => ask(`/files/content/content/post/${id}/published/1/content.json`),
  },
  { name: 'its comments', target: '20 ms', run: () => ask(`/api/content/post/${id}/comments?limit=200`) },
  { name: 'search for a frequent word', target: '50 ms', run: search('八字') },
  { name: 'search for a sentence', target: '50 ms', run: search('体用分清再论生克') },
  { name: 'search for a word that is nowhere', target: '50 ms', run: search('璇玑') },
];
