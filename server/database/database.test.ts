import { statfsSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { sql } from 'kysely';
import { afterEach, expect, test, vi } from 'vitest';
import { openTestDatabase } from '../tests/test_server';

vi.mock('node:fs', async (load) => {
  const fs = await load<typeof import('node:fs')>();
  return { ...fs, statfsSync: vi.fn(fs.statfsSync) };
});

afterEach(() => vi.restoreAllMocks());

test.each([
  ['has room', 300, 300, undefined],
  ['is nearly full', 100, 100, 507],
  ['has room only for root', 100, 9000, 507],
])(
  'accepts texts and files unless the disk is nearly full: it %s',
  async (_, bavail, bfree, code) => {
    vi.spyOn(console, 'log').mockImplementation(() => {});
    const database = await openTestDatabase();
    vi.mocked(statfsSync).mockReturnValue({ bavail, bfree, bsize: 1_000_000 } as never);
    const check = () => database.requireDiskSpace();
    if (code) expect(check).toThrow(expect.objectContaining({ code }));
    else check();
    await database.destroy();
  },
);

test('runs the transactions of a user one after another, also after one that failed, and reverts that', async () => {
  const database = await openTestDatabase();
  const count = async () =>
    (await database.selectFrom('captchas').select('id').execute()).map(({ id }) => id);
  const add = (id: string) =>
    database.userTransaction(1, async (trx) => {
      const { length } = await trx.selectFrom('captchas').select('id').execute();
      await trx
        .insertInto('captchas')
        .values({ id: `${length} ${id}`, text: '', until: 0 })
        .execute();
      if (id === 'b') throw new Error('failed');
    });
  const results = await Promise.allSettled(['a', 'b', 'c'].map(add));
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
  expect(await count()).toEqual(['0 a', '1 c']);
  await database.destroy();
});

test('purges deleted data between slow queries, though one follows another', async () => {
  const database = await openTestDatabase();
  const slowQuery = sql`WITH RECURSIVE numbers (n) AS
    (SELECT count(*) FROM captchas UNION ALL SELECT n + 1 FROM numbers WHERE n < 3000000)
    SELECT max(n) FROM numbers`;
  let finished = 0;
  const queries = Array.from({ length: 5 }, () =>
    database.slowQueryQueue.run('client', async () => {
      await database.runSlowQuery(slowQuery);
      finished++;
    }),
  );
  let isPurged = false;
  const purge = database.purgeDeleted().then(() => {
    isPurged = true;
  });
  for (let id = 0; !isPurged; id++) {
    await database
      .insertInto('captchas')
      .values({ id: `${id}`, text: '', until: 0 })
      .execute();
    await pause(5);
  }
  await purge;
  expect(finished).toBeLessThan(3);
  await Promise.all(queries);
  await database.destroy();
});
