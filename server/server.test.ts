import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type RunningServer, startServer } from './serving';
import { readSettings } from './settings';

const folder = mkdtempSync(join(tmpdir(), 'lumivar-'));
const printed: string[] = [];
let server: RunningServer;

beforeAll(async () => {
  mkdirSync(join(folder, 'web/assets'), { recursive: true });
  writeFileSync(join(folder, 'web/index.html'), '<title>app</title>');
  writeFileSync(join(folder, 'web/assets/app-1a2b.js'), 'let a = 1;\n'.repeat(300));
  server = await start({ BEHIND_PROXY: '1' });
});

afterAll(async () => {
  await server.stop();
  rmSync(folder, { recursive: true });
});

const start = (environment: NodeJS.ProcessEnv, print = (line: string) => void printed.push(line)) =>
  startServer(
    { ...readSettings({ PORT: '0', DATA_DIR: join(folder, 'data'), ...environment }), webFolder: join(folder, 'web') },
    print,
  );

async function ask(method: string, path: string, body?: unknown, token?: string, client = '192.0.2.1') {
  const reply = await fetch(`${server.url}/api${path}`, {
    method,
    headers: {
      'Content-Type': 'application/json',
      'X-Forwarded-For': `203.0.113.9, ${client}`,
      ...(token && { Authorization: `Bearer ${token}` }),
    },
    body: typeof body === 'string' ? body : JSON.stringify(body),
  });
  return reply.json();
}

const codeFor = (phone: string) => printed.findLast((line) => line.includes(phone))!.slice(-6);
const refresh = (refresh_token: string) => ask('POST', '/security/token/refresh', { refresh_token });

async function signIn(phone: string) {
  await ask('POST', '/user/login', { login_type: 'sms-code', phone });
  return (await ask('POST', '/user/login', { login_type: 'sms-code', phone, code: codeFor(phone) })).data;
}

test('an SMS code signs a new number in, and the session goes on after a refresh until it is revoked', async () => {
  const session = await signIn('13800138000');
  expect(session.user_profile).toMatchObject({ phone: '13800138000', phone_verified: true, wechat_bound: false });

  const fresh = (await refresh(session.refresh_token)).data;
  const profile = await ask('GET', '/user/profile?mask=false', undefined, fresh.access_token);
  expect(profile.data.user_profile.user_id).toBe(session.user_profile.user_id);

  await ask('POST', '/security/token/revoke', { refresh_token: fresh.refresh_token });
  expect((await ask('GET', '/user/profile', undefined, fresh.access_token)).code).toBe(4001);
  expect((await refresh(fresh.refresh_token)).code).toBe(4003);
});

test('a lost reply to a refresh signs nobody out; a refresh token that was replaced and used ends the session', async () => {
  const { refresh_token: old } = await signIn('13800138005');
  await refresh(old); // this reply never arrived
  const { access_token, refresh_token } = (await refresh(old)).data;
  expect((await ask('GET', '/user/profile', undefined, access_token)).code).toBe(0);

  expect((await refresh(old)).code).toBe(4003);
  expect((await refresh(refresh_token)).code).toBe(4003);
  expect((await ask('GET', '/user/profile', undefined, access_token)).code).toBe(4001);
});

test('a code signs in once, another is sent after a minute, and who guesses keeps only himself out', async () => {
  const phone = '13800138001';
  const login = (code?: string, client?: string) =>
    ask('POST', '/user/login', { login_type: 'sms-code', phone, code }, undefined, client);
  await login();
  expect((await login()).code).toBe(10);

  const code = codeFor(phone);
  const wrong = code === '000000' ? '000001' : '000000';
  const stranger = '198.51.100.7';
  for (let i = 0; i < 5; i++) expect((await login(wrong, stranger)).code).toBe(29);
  expect((await login(code, stranger)).code).toBe(12);
  expect((await login(code)).code).toBe(0);
  expect((await login(code)).code).toBe(12);
});

test('a password login registers an unknown number with its code, then only the right password signs in', async () => {
  const phone = '13800138002';
  const login = (more: object, client?: string) =>
    ask('POST', '/user/login', { login_type: 'password', phone, ...more }, undefined, client);
  const sent = { code: 1, msg: '验证码已发送' };
  expect((await login({ password: 'abcdefg1' })).code).toBe(23);
  expect(printed.at(-1)).not.toContain(phone);
  expect([await login({ password: 'Abcdefg1-' }), await login({ password: 'Abcdefg1-' })]).toEqual([sent, sent]);
  const signedIn = await login({ password: 'Abcdefg1-', code: codeFor(phone) });
  expect(signedIn.data.user_profile.password_set).toBe(true);

  const stranger = '2001:db8::';
  for (let i = 0; i < 10; i++) expect((await login({ password: 'Abcdefg1_' }, stranger + i)).code).toBe(22);
  expect((await login({ password: 'Abcdefg1-' }, `${stranger}a`)).code).toBe(429);
  expect((await login({ password: 'Abcdefg1-' })).data.access_token).toBeTypeOf('string');
});

test('nobody sees the phone of another user, changes or deletes them', async () => {
  const [anna, berta] = [await signIn('13800138003'), await signIn('13800138004')];
  const annasId = anna.user_profile.user_id;
  const seen = await ask('GET', `/user/${annasId}/profile`, undefined, berta.access_token);
  expect(seen.data.user_profile).toMatchObject({ user_id: annasId });
  expect(JSON.stringify(seen)).not.toContain('13800138003');
  expect((await ask('DELETE', `/users/${annasId}`, undefined, berta.access_token)).code).toBe(403);

  const change = { nickname: '安娜', user_id: annasId, id: annasId, phone: '1' };
  await ask('PUT', '/user/profile/update', change, berta.access_token);
  expect((await ask('GET', '/user/profile', undefined, anna.access_token)).data.user_profile).toEqual(
    anna.user_profile,
  );
});

test.each([
  ['no JSON', '{"phone"', 400],
  ['a list', '[]', 400],
  ['too much', JSON.stringify({ phone: 'x'.repeat(2_000_000) }), 413],
  ['a number as phone', '{"login_type":"sms-code","phone":13800138000}', 400],
])('a body that is %s is refused', async (_, body, code) => {
  expect((await ask('POST', '/user/login', body)).code).toBe(code);
});

test('serves the application with a strict policy, compressed, and its page for every address', async () => {
  const page = await fetch(`${server.url}/some/page`);
  expect(await page.text()).toBe('<title>app</title>');
  expect(page.headers.get('cache-control')).toBe('no-cache');
  expect(page.headers.get('content-security-policy')).toContain("script-src 'self';");
  const script = await fetch(`${server.url}/assets/app-1a2b.js`);
  expect(script.headers.get('cache-control')).toContain('immutable');
  expect(script.headers.get('content-encoding')).toBe('gzip');
  expect((await fetch(`${server.url}/assets/gone.js`)).status).toBe(404);
  const beyond = { Range: 'bytes=9999-', 'Accept-Encoding': 'identity' };
  expect((await fetch(`${server.url}/assets/app-1a2b.js`, { headers: beyond })).status).toBe(416);
  expect(await (await fetch(`${server.url}/..%2fdata%2flumivar.db`)).text()).toBe('<title>app</title>');
});

test('forwards to the configured hosts, and says so when one is away', async () => {
  const textOf = async (request: IncomingMessage) => Buffer.concat(await request.toArray()).toString();
  const host = createServer(async (request, reply) => {
    const { method, url, headers } = request;
    if (url === '/moved') return void reply.writeHead(302, { Location: 'http://localhost:1/inner' }).end();
    reply.end(JSON.stringify({ method, url, token: headers.authorization, body: await textOf(request) }));
  }).listen(0);
  const hostUrl = `http://localhost:${(host.address() as AddressInfo).port}`;
  const forwarding = await start({ API_HOST: hostUrl, ASSET_HOST: hostUrl });
  const headers = { Authorization: 'Bearer x' };

  const reply = await fetch(`${forwarding.url}/api/user/login?a=1`, { method: 'POST', headers, body: '{"b":2}' });
  expect(await reply.json()).toEqual({
    method: 'POST',
    url: '/api/user/login?a=1',
    token: 'Bearer x',
    body: '{"b":2}',
  });
  const file = await fetch(`${forwarding.url}/fi%6Ces/user/a.png`);
  expect((await file.json()).url).toBe('/user/a.png');
  expect(file.headers.get('content-security-policy')).toBe('sandbox');
  expect((await fetch(`${forwarding.url}/files/moved`, { redirect: 'manual' })).status).toBe(302);

  host.close();
  host.closeAllConnections();
  expect((await fetch(`${forwarding.url}/api/user/profile`)).status).toBe(502);
  await forwarding.stop();
});

test.each([
  ['a port in use', () => ({ PORT: new URL(server.url).port }), /in use/],
  ['a data folder that is a file', () => ({ DATA_DIR: join(folder, 'web/index.html') }), /cannot be used/],
  ['a port that is no number', () => ({ PORT: 'abc' }), /PORT must be/],
])('%s gives a clear message', async (_, environment, message) => {
  await expect((async () => start(environment()))()).rejects.toThrow(message);
});
