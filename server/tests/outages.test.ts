import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import {
  copyFileSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statfsSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import Sqlite from 'better-sqlite3';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { copyToPostgres } from '../../scripts/database/copy_to_postgres';
import { startPostgres } from '../../scripts/test_kit/postgres.mjs';
import { now } from '../clock';
import { openDatabase } from '../database/database';
import { createPostgresDatabase, startTestBackend } from './test_server';

const usesPostgres = Boolean(process.env.TEST_POSTGRES);

test.runIf(usesPostgres)(
  'survives a restart of PostgreSQL, and loses nothing that it reported as stored',
  async () => {
    const postgres = (await startPostgres())!;
    const backend = await startTestBackend({ databaseUrl: postgres.url });
    const { access_token } = await backend.signIn('13800000001');
    const save = (draft: object) =>
      backend.request('POST', '/content/post/draft', draft, access_token);

    let isOver = false;
    const counts = { stored: 0, failed: 0 };
    const ids = await Promise.all(
      Array.from({ length: 20 }, async () => (await save({ title: '0' })).id),
    );
    const writers = ids.map(async (id) => {
      let last = 0;
      for (let count = 1; !isOver; count++) {
        const response = await save({ id, title: String(count) });
        if (response.id) last = count;
        counts[response.id ? 'stored' : 'failed']++;
        await pause(5);
      }
      return [id, last];
    });
    await pause(200);
    await postgres.restart();
    const { stored } = counts;
    await expect.poll(() => counts.stored, { timeout: 200_000 }).toBeGreaterThan(stored + 20);
    isOver = true;
    const lasts = await Promise.all(writers);

    expect(counts.failed).toBeGreaterThan(0);
    const { drafts } = await backend.request('GET', '/content/drafts', undefined, access_token);
    const titles = new Map(
      drafts.map(({ id, title }: { id: string; title: string }) => [id, Number(title)]),
    );
    for (const [id, last] of lasts) expect(titles.get(id)).toBeGreaterThanOrEqual(last);
    await backend.stop();
  },
);

test.runIf(usesPostgres)(
  'leaves database connections to other users while one runs many transactions at once',
  async () => {
    const database = await openDatabase({
      dataFolder: '',
      databaseUrl: await createPostgresDatabase(process.env.TEST_POSTGRES),
    });
    let end = () => {};
    const isOver = new Promise<void>((resolve) => {
      end = resolve;
    });
    const transactions = Array.from({ length: 30 }, () =>
      database.userTransaction(1, () => isOver),
    );
    expect(await database.selectFrom('users').select('id').execute()).toEqual([]);
    end();
    await Promise.all(transactions);
    await database.destroy();
  },
);

test.runIf(usesPostgres)(
  'uses the clock of the database when that of the server is wrong',
  async () => {
    const right = Date.now;
    const wrong = vi.spyOn(Date, 'now').mockImplementation(() => right() + 5 * 3_600_000);
    const database = await openDatabase({
      dataFolder: '',
      databaseUrl: await createPostgresDatabase(process.env.TEST_POSTGRES),
    });
    expect(Math.abs(now() - right())).toBeLessThan(60_000);
    wrong.mockRestore(); // the clock is corrected
    expect(Math.abs(now() - right())).toBeLessThan(60_000);
    await database.destroy();
  },
);

test.skipIf(usesPostgres)(
  'reports a full disk, loses no data, and lets users go on reading',
  async ({ skip }) => {
    const folder = mkdtempSync(join(tmpdir(), 'lumivar-'));
    const mount = (...options: string[]) =>
      execFileSync('mount', [...options, folder], { stdio: 'ignore' });
    try {
      mount('-t', 'tmpfs', '-o', 'size=240m', 'lumivar');
    } catch {
      rmSync(folder, { recursive: true });
      skip('requires permission to mount a small disk');
    }
    const backend = await startTestBackend({ dataFolder: folder });
    let session = await backend.signIn('13800000001');
    const request = (method: string, path: string, body?: object) =>
      backend.request(method, path, body, session.access_token);
    const save = () =>
      request('POST', '/content/post/draft', { title: '草稿', text: '字'.repeat(100_000) });
    const { id } = await save();
    const diskFull = { code: 507, message: '服务器空间已满，暂时不能保存' };

    const filler = join(folder, 'filler');
    writeFileSync(filler, Buffer.alloc(60_000_000));
    expect(await save()).toEqual(diskFull);
    session = (
      await request('POST', '/security/token/refresh', { refresh_token: session.refresh_token })
    ).data;
    const { items } = await request('GET', '/content/posts');

    const { blocks, bfree, bsize } = statfsSync(folder);
    mount('-o', `remount,size=${(blocks - bfree) * bsize}`); // from here on, every write fails
    expect(await request('GET', `/content/post/${items[0].id}/meta`)).toHaveProperty('version');
    const likes = items.map((post: { id: string }) =>
      request('POST', `/content/posts/${post.id}/like`),
    );
    expect(await Promise.all(likes)).toContainEqual(diskFull);

    mount('-o', 'remount,size=240m');
    rmSync(filler);
    expect((await request('GET', '/content/drafts')).drafts).toEqual([
      expect.objectContaining({ id }),
    ]);
    expect(await save()).toHaveProperty('id');
    await backend.stop();
    execFileSync('umount', [folder]);
    rmSync(folder, { recursive: true });
  },
);

test.skipIf(usesPostgres)('starts with a backup, and rejects a damaged copy', async () => {
  const backend = await startTestBackend();
  const folder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  const [original, copy] = [backend.dataFolder, folder].map((place) => join(place, 'lumivar.db'));
  const start = async () => (await startTestBackend({ dataFolder: folder })).stop();

  copyFileSync(original, copy); // without its write-ahead log
  await expect(start()).rejects.toThrow('damaged: it was copied without');
  rmSync(copy);
  new Sqlite(original).exec(`VACUUM INTO '${copy}'`).close();
  await start();
  expect(statSync(copy).mode & 0o007).toBe(0);

  const bytes = readFileSync(copy);
  writeFileSync(copy, bytes.fill(0, bytes.length / 2, bytes.length / 2 + 20_000));
  const asLeftInUse = new Sqlite(copy);
  asLeftInUse.pragma('journal_mode = WAL');
  asLeftInUse.close();
  await expect(start()).rejects.toThrow('is damaged');
  await backend.stop();
  rmSync(folder, { recursive: true });
});

test.skipIf(usesPostgres)(
  'a server of the previous version can stop after an update replaced its files',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'lumivar-'));
    const checkpoints = new Worker('./server/checkpoint_worker.mjs', {
      workerData: join(folder, 'lumivar.db'),
    });
    checkpoints.postMessage('end');
    await once(checkpoints, 'exit');
    rmSync(folder, { recursive: true });
  },
);

test.runIf(usesPostgres)(
  'moves a server to PostgreSQL with its users, posts and images',
  async () => {
    const before = await startTestBackend({ databaseUrl: undefined });
    const { access_token, user_profile } = await before.signIn('13800000001');
    const request = (method: string, path: string, body?: unknown) =>
      before.request(method, path, body, access_token);
    const { id } = await request('POST', '/content/post/draft', { title: '搬家', blocks: [] });
    const png = sharp({
      create: { width: 900, height: 600, channels: 3, background: 'red' },
    }).png();
    const form = new FormData();
    form.append('file', new Blob([new Uint8Array(await png.toBuffer())]), 'a.png');
    const { url } = await request('POST', `/content/post/${id}/assets`, form);
    const blocks = [{ id: '1', type: 'image', position: 0, content: { url } }];
    expect(
      await request('POST', `/content/post/${id}/publish`, { title: '搬家', blocks }),
    ).toHaveProperty('version');

    const databaseUrl = await createPostgresDatabase(process.env.TEST_POSTGRES);
    await copyToPostgres(before.dataFolder, databaseUrl!);
    const after = await startTestBackend({ databaseUrl });
    const { posts } = (
      await after.request('GET', '/posts/search?keyword=搬家', undefined, access_token)
    ).data;
    expect(posts).toMatchObject([{ id, author: { id: user_profile.user_id } }]);
    const [old, copy] = await Promise.all([before, after].map((server) => fetch(server.url + url)));
    expect(await copy.arrayBuffer()).toEqual(await old.arrayBuffer());
    expect(Number((await after.signIn('13800000002')).user_profile.user_id)).toBe(
      Number(user_profile.user_id) + 1,
    );
    await expect(copyToPostgres(before.dataFolder, databaseUrl!)).rejects.toThrow('not empty');
    await Promise.all([before.stop(), after.stop()]);
  },
);
