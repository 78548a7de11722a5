import { execFileSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = join(dirname(fileURLToPath(import.meta.url)), '..');
const notes = join(root, '.cache');

/** Installs the packages of package-lock.json when they are missing or have changed. */
export function installPackages() {
  const lock = digest(join(root, 'package-lock.json'));
  const some = existsSync(join(root, 'node_modules'));
  if (some && noted('packages') === lock) return;
  console.log('Installing packages …');
  run('npm', [some ? 'install' : 'ci', '--no-audit', '--no-fund', '--loglevel=error']);
  note('packages', lock);
}

/** Builds the application when something in it has changed since the last build. */
export function buildApplication() {
  const sources = ['src', 'public', 'index.html', 'vite.config.ts', 'package-lock.json'];
  const newest = String(Math.max(...sources.map((name) => newestChange(join(root, name)))));
  if (existsSync(join(root, 'dist/web/index.html')) && noted('build') === newest) return;
  console.log('Building the application …');
  run('npx', ['vite', 'build', '--logLevel', 'warn']);
  note('build', newest);
}

/** Runs a program to its end; a failure ends this one with the same code. */
export function run(program, args, options = {}) {
  try {
    execFileSync(program, args, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32', ...options });
  } catch (error) {
    process.exit(error.status ?? 1);
  }
}

/** Starts a program that stays; it ends with us and we with it. */
export function stay(program, args) {
  const child = spawn(program, args, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' });
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal));
  child.on('exit', (code) => process.exit(code ?? 0));
}

function newestChange(path) {
  const state = statSync(path);
  if (!state.isDirectory()) return state.mtimeMs;
  return Math.max(state.mtimeMs, ...readdirSync(path).map((name) => newestChange(join(path, name))));
}

const digest = (file) => createHash('sha256').update(readFileSync(file)).digest('hex');
const noted = (name) => (existsSync(join(notes, name)) ? readFileSync(join(notes, name), 'utf8') : '');

function note(name, text) {
  mkdirSync(notes, { recursive: true });
  writeFileSync(join(notes, name), text);
}
