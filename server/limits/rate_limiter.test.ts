import { expect, test } from 'vitest';
import { openTestDatabase } from '../tests/test_server';
import { RateLimiter } from './rate_limiter';

test('never rejects a user who stays below the limit, however long, and rejects others for a whole minute', async () => {
  let now = 0;
  const database = await openTestDatabase();
  const rateLimiter = new RateLimiter(database, () => now);
  const comment = () => rateLimiter.tryConsume('comment', { user: 1 }); // five a minute
  for (; now < 600_000; now += 15_000) expect(await comment()).toBe(true);
  const atOnce = await Promise.all(Array.from({ length: 10 }, comment));
  expect(atOnce.filter(Boolean)).toHaveLength(5);
  now += 59_000;
  expect(await comment()).toBe(false);
  now += 2000;
  expect(await comment()).toBe(true);
});

test('counts for all servers, even if their clocks differ by some seconds, but not by a clock that was hours ahead', async () => {
  let now = 0;
  const database = await openTestDatabase();
  const serverWithClock = (skewMs: number) => new RateLimiter(database, () => now + skewMs);
  const [ahead, behind, hoursAhead] = [30_000, 0, 3 * 3_600_000].map(serverWithClock);
  const comment = (server: RateLimiter, user = 1) => server.tryConsume('comment', { user });
  for (let i = 0; i < 5; i++) expect(await comment(ahead)).toBe(true);
  expect([await comment(behind), await behind.remaining('comment', { user: 1 })]).toEqual([
    false,
    0,
  ]);
  for (let i = 0; i < 5; i++) await comment(hoursAhead, 2);
  expect([await behind.remaining('comment', { user: 2 }), await comment(behind, 2)]).toEqual([
    5,
    true,
  ]);
  now += 90_000;
  expect(await comment(behind)).toBe(true);
});

test('refunds attempts that succeed, and counts those that fail, once any of their limits is exceeded for none', async () => {
  const database = await openTestDatabase();
  const rateLimiter = new RateLimiter(database, () => 0);
  const subject = { user: 1, client: '2001:db8:7:1::1' };
  const left = () =>
    Promise.all(
      (['tryPassword', 'tryAccount'] as const).map((action) =>
        rateLimiter.remaining(action, subject),
      ),
    );
  const attempt = (outcome: Promise<void>) =>
    rateLimiter
      .limitFailures(['tryAccount', 'tryPassword'], subject, () => outcome)
      .catch(({ message }) => message);
  await attempt(Promise.resolve());
  expect(await left()).toEqual([10, 300]);
  for (let i = 0; i < 10; i++) {
    expect(await attempt(Promise.reject(new Error('wrong')))).toBe('wrong');
  }
  expect(await attempt(Promise.resolve())).toContain('过于频繁');
  expect(await left()).toEqual([0, 290]);
  await rateLimiter.refund('tryPassword', subject, 99);
  expect(await left()).toEqual([10, 290]);

  await rateLimiter.consume('publish', { user: 1 }, 60);
  await rateLimiter.consume('publish', { user: 2 }, 1);
  await rateLimiter.copyCounts(1, 2); // an account that is registered again
  const leftOf = (user: number) => rateLimiter.remaining('publish', { user });
  await rateLimiter.consume('publish', { user: 3 }, 1);
  await rateLimiter.copyCounts(3, 2);
  expect([await leftOf(1), await leftOf(2), ...(await left())]).toEqual([0, 0, 10, 290]);
});
