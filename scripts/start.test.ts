import { execFile, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';

test('npm start serves the built application regardless of NODE_ENV, and stops with npm after the last response', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  const env = { ...process.env, PORT: '0', DATA_DIR: folder, NODE_ENV: 'production' };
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

test('installs the packages of an update without changing package-lock.json, and all of them after an interruption', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const fileIn = (path: string) => join(folder, path);
  for (const path of ['scripts', 'node_modules']) mkdirSync(fileIn(path));
  copyFileSync('scripts/setup.mjs', fileIn('scripts/setup.mjs'));
  writeFileSync(fileIn('package.json'), '{ "name": "updated", "version": "2.0.0" }');
  const lock = '{ "name": "updated", "version": "1.0.0", "lockfileVersion": 3, "packages": {} }'; // npm would correct it
  writeFileSync(fileIn('package-lock.json'), lock);
  const install = `import('./scripts/setup.mjs').then(({ installPackages }) => installPackages())`;
  const run = () => execFileSync(process.execPath, ['--eval', install], { cwd: folder });
  writeFileSync(fileIn('node_modules/.package-lock.json'), '{}');
  run();
  expect(readFileSync(fileIn('package-lock.json'), 'utf8')).toBe(lock); // otherwise the next update can't be pulled
  rmSync(fileIn('node_modules/.package-lock.json'), { force: true }); // npm writes it last
  writeFileSync(fileIn('node_modules/.incomplete'), '');
  run();
  expect(existsSync(fileIn('node_modules/.incomplete'))).toBe(false);
});

test('npm run seed adds the samples once, even if one of them was taken down since', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lumivar-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const env = { ...process.env, DATA_DIR: folder, DATABASE_URL: '' };
  const run = async (...script: string[]) => (await promisify(execFile)('npm', ['run', ...script], { env })).stdout;
  expect(await run('seed')).toContain('Added 40 people');
  expect(await run('take-down', 'sample-0')).toContain('Removed');
  expect(await run('seed')).toContain('The samples already exist');
});
