import { execFile, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import Sqlite from 'better-sqlite3';
import { expect, onTestFinished, test } from 'vitest';

test('npm start serves the built application regardless of NODE_ENV, and stops with npm after the last response', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  const env = {
    ...process.env,
    PORT: '0',
    DATA_DIR: folder,
    DATABASE_URL: '',
    NODE_ENV: 'production',
  };
  const npm = spawn('npm', ['start'], { env, stdio: ['ignore', 'pipe', 'inherit'] });
  onTestFinished(() => void npm.kill());
  let url = '';
  for await (const line of createInterface(npm.stdout)) {
    url = /runs at (\S+)/.exec(line)?.[1] ?? '';
    if (url) break;
  }
  expect(await (await fetch(url)).text()).toMatch(/src="\/assets\/start-.*\.js"/);
  const client = connect(Number(new URL(url).port), 'localhost');
  client.write('POST /api/user/login HTTP/1.1\r\nHost: x\r\nContent-Length: 2\r\n\r\n{');
  await fetch(url); // by then the server has received it
  npm.kill();
  await once(npm, 'exit');
  await pause(500); // in which the server gets several signals
  client.write('}');
  expect(await text(client)).toContain('HTTP/1.1 200');
  const isRunning = () => fetch(url).then(Boolean, () => false);
  await expect.poll(isRunning).toBe(false);
  rmSync(folder, { recursive: true });
});

test('installs the packages of an update without changing package-lock.json, unless the disk is nearly full, and all of them after an interruption', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const fileIn = (path: string) => join(folder, path);
  for (const path of ['scripts', 'node_modules']) mkdirSync(fileIn(path));
  copyFileSync('scripts/setup.mjs', fileIn('scripts/setup.mjs'));
  writeFileSync(fileIn('package.json'), '{ "name": "updated", "version": "2.0.0" }');
  // npm would correct it.
  const lock = '{ "name": "updated", "version": "1.0.0", "lockfileVersion": 3, "packages": {} }';
  writeFileSync(fileIn('package-lock.json'), lock);
  const install = `import('./scripts/setup.mjs').then(({ installPackages }) => installPackages())`;
  const run = (setup = '') =>
    execFileSync(process.execPath, ['--eval', setup + install], { cwd: folder });
  writeFileSync(fileIn('node_modules/.package-lock.json'), '{}');
  run();
  // Otherwise the next update can't be pulled.
  expect(readFileSync(fileIn('package-lock.json'), 'utf8')).toBe(lock);
  const fillDisk = `require('fs').statfsSync = () => ({ bavail: 1, bsize: 1 });
    require('module').syncBuiltinESMExports(); `;
  writeFileSync(fileIn('package-lock.json'), `${lock}\n`);
  expect(() => run(fillDisk)).toThrow('nearly full');
  // An update is interrupted, and rolled back.
  const npm = fileIn('node_modules/.bin/npm');
  mkdirSync(fileIn('node_modules/.bin'));
  writeFileSync(npm, '#!/bin/sh\ntouch node_modules/.incomplete\nkill -9 $$', { mode: 0o755 });
  expect(() => run()).toThrow('SIGKILL');
  rmSync(npm);
  writeFileSync(fileIn('package-lock.json'), lock);
  run();
  expect(existsSync(fileIn('node_modules/.incomplete'))).toBe(false);
});

test('builds again when the sources or settings change, and preserves the last build for open tabs and after a failure', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const fileIn = (path: string) => join(folder, path);
  for (const path of ['src', 'server', 'public', 'scripts', 'node_modules/.bin']) {
    mkdirSync(fileIn(path), { recursive: true });
  }
  for (const path of ['index.html', 'vite.config.ts', 'package-lock.json']) {
    writeFileSync(fileIn(path), '');
  }
  copyFileSync('scripts/setup.mjs', fileIn('scripts/setup.mjs'));
  const program = (name: string, script: string) =>
    writeFileSync(fileIn(`node_modules/.bin/${name}`), `#!/bin/sh\n${script}`, { mode: 0o755 });
  program(
    'vite',
    'rm -rf dist/next; mkdir -p dist/next/assets; touch dist/next/assets/$VITE_NAME; [ $VITE_NAME != broken ]',
  );
  program('esbuild', 'touch dist/next_server.js');
  const script = `import('./scripts/setup.mjs').then(({ buildApplication }) => buildApplication())`;
  const build = (name: string) => {
    const env = { ...process.env, VITE_NAME: name };
    const output = execFileSync(process.execPath, ['--eval', script], {
      cwd: folder,
      env,
      encoding: 'utf8',
    });
    return output.startsWith('Building');
  };
  const assets = () =>
    ['web', 'earlier'].map((name) => readdirSync(fileIn(`dist/${name}/assets`)).join());

  expect([build('first'), build('first')]).toEqual([true, false]);
  writeFileSync(fileIn('src/main.tsx'), 'changed');
  expect([build('first'), build('second')]).toEqual([true, true]);
  expect(assets()).toEqual(['second', 'first']);
  expect(() => build('broken')).toThrow();
  expect(assets()).toEqual(['second', 'first']);
  utimesSync(fileIn('dist/earlier/assets/first'), 0, 0); // no tab has been open since then
  build('third');
  expect(assets()).toEqual(['third', 'second']);
});

test('npm run seed adds the samples once, and npm run take-down removes only the given post or comment', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const env = { ...process.env, DATA_DIR: folder, DATABASE_URL: '' };
  const run = async (...script: string[]) =>
    (await promisify(execFile)('npm', ['run', ...script], { env })).stdout;
  expect(await run('seed')).toContain('Added 40 people');
  expect(await run('take-down', 'sample-0')).toContain('with 1 files');
  expect(await run('seed')).toContain('The samples already exist');
  const database = new Sqlite(join(folder, 'lumivar.db'));
  database.exec(
    `UPDATE comments SET content = '时辰' || char(10) || 'other-post' WHERE content LIKE '%时辰%'`,
  );
  const found = await run('take-down', '时辰');
  expect(found).not.toMatch(/^other-post/m);
  const id = /comment-(\d+)/.exec(found)![1];
  expect(await run('take-down', `comment-${id}`)).toContain('Removed');
  const path = database
    .prepare(`SELECT path FROM files WHERE document_id = 'sample-1'`)
    .pluck()
    .get() as string;
  const original = path.replace('cover-', '');
  const columns = 'document_id, user_id, type, size';
  // The author also used the cover as an image in another post.
  for (const copy of [original, path.replace('cover-', 'cover-cover-')]) {
    database.exec(
      `INSERT INTO files (path, ${columns}) SELECT '${copy}', ${columns} FROM files WHERE path = '${path}'`,
    );
  }
  const url = `https://example.com/files/content/${original}?/files/content/another`;
  expect(await run('take-down', url)).toContain('Removed');

  const count = (rows: string) => database.prepare(`SELECT count(*) FROM ${rows}`).pluck().get();
  expect(count(`posts WHERE id LIKE 'sample-%'`)).toBe(399);
  expect(count(`files WHERE document_id = 'sample-0' OR path LIKE '%cover-sample-1'`)).toBe(0);
  expect(count(`comments WHERE deleted_at > 0 AND ${id} NOT IN (id, ifnull(parent_id, 0))`)).toBe(
    0,
  );
  database.close();
});
