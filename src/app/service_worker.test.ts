import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';

const ORIGIN = 'https://example.org';
const pageOf = (script: string) => `<title>Lumivar</title><script src="${script}"></script></html>`;
const PORTAL = '<title>Hotel</title></html>';
const SERVED: Record<string, string> = {
  '/': pageOf('/assets/a.js'),
  '/assets/a.js': 'a',
  '/assets/b.js': 'b',
  '/assets/font.woff2': 'font',
  '/assets/older.js': 'older',
};
const hashesOf = (...paths: string[]) =>
  JSON.stringify(
    Object.fromEntries(
      paths.map((path) => [path, createHash('sha256').update(SERVED[path]).digest('base64')]),
    ),
  );
const SOURCE = readFileSync('src/app/service_worker.js', 'utf8')
  .replace("'__VERSION__'", "'v2'")
  .replace("'__FILES__'", hashesOf('/assets/a.js', '/assets/b.js'))
  .replace("'__OTHERS__'", hashesOf('/assets/font.woff2'));

const pathOf = (request: string | { url: string }) =>
  new URL(typeof request === 'string' ? request : request.url, ORIGIN).pathname;

/** The caches of the browser: their files by path. */
let cached: Map<string, Map<string, string>>;
const cacheOf = (name: string) => cached.get(name) ?? cached.set(name, new Map()).get(name)!;
const responseOf = (content?: string) => content && new Response(content);

const caches = {
  keys: async () => [...cached.keys()],
  delete: async (name: string) => cached.delete(name),
  match: async (request: string | Request) =>
    responseOf([...cached.values()].map((files) => files.get(pathOf(request))).find(Boolean)),
  async open(name: string) {
    const files = cacheOf(name);
    return {
      match: async (request: string | Request) => responseOf(files.get(pathOf(request))),
      put: async (request: string | Request, response: Response) =>
        void files.set(pathOf(request), await response.text()),
      delete: async (request: Request) => files.delete(pathOf(request)),
      keys: async () => [...files.keys()].map((path) => ({ url: ORIGIN + path })),
    };
  },
};

/** What the network responds with; undefined if it is down. */
let network: (path: string) => string | undefined | Promise<string | undefined>;
let requested: string[];
const listeners: Record<string, (event: object) => void> = {};

async function fetchFile(request: string | Request) {
  requested.push(pathOf(request));
  const content = await network(pathOf(request));
  if (content === undefined) throw new TypeError('Failed to fetch');
  return new Response(content);
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  [cached, requested, network] = [new Map(), [], (path) => SERVED[path]];
  const globals = {
    caches,
    fetch: fetchFile,
    location: { origin: ORIGIN },
    skipWaiting: vi.fn(),
    addEventListener: (type: string, listener: (event: object) => void) =>
      (listeners[type] = listener),
  };
  new Function(...Object.keys(globals), SOURCE)(...Object.values(globals));
});

/**
 * Dispatches an event, and lets time pass until all its work is finished. Resolves to the text of
 * the response, to 'done' or an error if the event needs no response, or to undefined if it is left
 * to the browser.
 */
async function dispatch(type: string, request?: object) {
  const pending: Promise<string>[] = [];
  const waitUntil = (promise: Promise<unknown>) => pending.push(promise.then(() => 'done', String));
  const respondWith = (promise: Promise<Response>) =>
    pending.unshift(promise.then((found) => found.text(), String));
  listeners[type]({ request, waitUntil, respondWith });
  let results: string[] | undefined;
  void Promise.all(pending).then((settled) => (results = settled));
  while (!results) {
    await vi.advanceTimersByTimeAsync(100);
    await new Promise(setImmediate);
  }
  return results[0];
}

const open = (path = '/') =>
  dispatch('fetch', { method: 'GET', mode: 'navigate', url: ORIGIN + path });
const load = (path: string, method = 'GET') =>
  dispatch('fetch', { method, mode: 'no-cors', url: ORIGIN + path });

test('installs only complete files of this server and version, and resumes where it was interrupted', async () => {
  network = (path) => (path === '/' ? pageOf('/assets/older.js') : SERVED[path]);
  expect(await dispatch('install')).toContain('another version');
  network = (path) => (path === '/assets/b.js' ? PORTAL : SERVED[path]);
  expect(await dispatch('install')).toContain('/assets/b.js is incomplete');
  expect([...cacheOf('v2').keys()]).toEqual(['/', '/assets/a.js']);
  requested = [];
  // The first request is lost.
  network = (path) => (requested.length === 1 ? undefined : SERVED[path]);
  expect(await dispatch('install')).toBe('done');
  expect([requested, cacheOf('v2').get('/assets/b.js')]).toEqual([
    ['/assets/b.js', '/assets/b.js'],
    'b',
  ]);
});

test('deletes the files of earlier versions, and foreign ones, when it takes over', async () => {
  for (const name of ['v1', 'v2']) cacheOf(name).set('/assets/a.js', 'a');
  cacheOf('used').set('/assets/font.woff2', 'font').set('/assets/older.js', 'older');
  await dispatch('activate');
  expect([...cached].map(([name, files]) => [name, ...files.keys()])).toEqual([
    ['v2', '/assets/a.js'],
    ['used', '/assets/font.woff2'],
  ]);
});

test.each<[string, typeof network, string]>([
  ['the server responds', () => pageOf('newer'), pageOf('newer')],
  ['the device is offline', () => undefined, SERVED['/']],
  ['a captive portal responds', () => PORTAL, SERVED['/']],
  [
    'the server is slow',
    () => new Promise((resolve) => setTimeout(resolve, 4000, pageOf('newer'))),
    SERVED['/'],
  ],
])('opens the application when %s', async (_, respond, page) => {
  await dispatch('install');
  network = respond;
  expect(await open()).toBe(page);
});

test('shows the page of a captive portal if there is no other, so that the user can sign in there', async () => {
  network = () => PORTAL;
  expect(await open()).toBe(PORTAL);
});

test('downloads files again that the browser has evicted, unless the server has a newer version', async () => {
  await dispatch('install');
  cacheOf('v2').delete('/assets/b.js');
  network = (path) => (path === '/' ? pageOf('/assets/newer.js') : SERVED[path]);
  await open();
  expect(cacheOf('v2').has('/assets/b.js')).toBe(false);
  network = (path) => SERVED[path];
  await open();
  expect(cacheOf('v2').has('/assets/b.js')).toBe(true);
});

test('serves scripts and fonts from the cache, and leaves everything else to the browser', async () => {
  await dispatch('install');
  requested = [];
  const files = ['/assets/a.js', '/assets/font.woff2', '/assets/font.woff2', '/assets/older.js'];
  for (const path of files) expect(await load(path)).toBe(SERVED[path]);
  expect([requested, [...cacheOf('used').keys()]]).toEqual([
    ['/assets/font.woff2', '/assets/older.js'],
    ['/assets/font.woff2'],
  ]);
  const others = [
    load('/api/user/profile'),
    load('/assets/a.js', 'POST'),
    open('/product?id=calendar'),
  ];
  expect(await Promise.all(others)).toEqual([undefined, undefined, undefined]);
});
