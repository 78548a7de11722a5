import { afterAll, beforeAll, expect, test } from 'vitest';
import { startBackend } from './test_server';

type Backend = Awaited<ReturnType<typeof startBackend>>;

/** Two copies of the server with one database. */
let copies: [Backend, Backend];

beforeAll(async () => {
  const first = await startBackend({ behindProxy: true });
  const { dataFolder, databaseUrl } = first;
  copies = [first, await startBackend({ dataFolder, databaseUrl, behindProxy: true })];
});
afterAll(async () => {
  for (const copy of copies.toReversed()) await copy.stop();
});

test('an owner signs in with the first code that arrives, while twenty addresses ask and guess at both copies', async () => {
  const phone = '13800138100';
  const login = (copy: Backend, client: string, code?: string) =>
    copy.ask('POST', '/user/login', { login_type: 'sms-code', phone, code }, undefined, client);
  let isOver = false;
  let guesses = 0;
  const attackers = Array.from({ length: 20 }, async (_, i) => {
    while (!isOver) {
      await login(copies[i % 2], `198.51.100.${i}`);
      for (const copy of copies) {
        if ((await login(copy, `198.51.100.${i}`, 'guess')).code === 29) guesses++;
      }
    }
  });
  await expect.poll(() => guesses, { timeout: 20_000 }).toBeGreaterThan(400);

  const arrived = copies.flatMap(({ printed }) => printed.filter((line) => line.includes(phone)));
  expect(arrived.length).toBe(1);
  expect((await login(copies[0], '192.0.2.7')).code).toBe(0);
  const signedIn = await login(copies[1], '192.0.2.7', arrived[0].slice(-6));
  isOver = true;
  await Promise.all(attackers);
  expect(signedIn.data?.user_profile.phone).toBe(phone);
});
