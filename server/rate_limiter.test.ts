import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openDatabase } from './database';
import { RateLimiter } from './rate_limiter';

test('never rejects a user who stays below the limit, however long, and rejects others for a whole minute', async () => {
  let now = 0;
  const database = await openDatabase({ dataFolder: mkdtempSync(join(tmpdir(), 'lumivar-')) });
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
