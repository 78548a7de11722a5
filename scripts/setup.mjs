import { execFileSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = join(dirname(fileURLToPath(import.meta.url)), '..');
const notes = join(root, '.cache');
process.env.PATH = join(root, 'node_modules/.bin') + delimiter + process.env.PATH;

const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Lumivar needs Node.js 20.19 or newer; this is ${process.version}.`);
  process.exit(1);
}

/** Installs the packages of package-lock.json when they are missing, have changed or were built for another Node.js. */
export function installPackages() {
  const lock = digest(join(root, 'package-lock.json'));
  const node = process.versions.modules;
  const builtFor = noted('node') || node;
  const some = existsSync(join(root, 'node_modules'));
  if (some && noted('packages') === lock && builtFor === node) return;
  console.log('Installing packages …');
  run('npm', [some ? 'install' : 'ci', '--no-audit', '--no-fund', '--loglevel=error']);
  if (some && builtFor !== node) run('npm', ['rebuild', '--loglevel=error']);
  note('packages', lock);
  note('node', node);
}

/** Builds the application when something in it or in its settings has changed since the last build. */
export function buildApplication() {
  const plugins = ['scripts/service_worker.ts', 'scripts/compressed_files.ts'];
  const sources = ['src', 'public', 'index.html', 'vite.config.ts', ...plugins, 'package-lock.json'];
  const newest = Math.max(...sources.map((name) => newestChange(join(root, name))));
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'));
  const state = JSON.stringify([newest, ...settings.sort()]);
  if (existsSync(join(root, 'dist/web/index.html')) && noted('build') === state) return;
  console.log('Building the application …');
  run('vite', ['build', '--logLevel', 'warn']);
  note('build', state);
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
  process.on('exit', () => child.kill());
  child.on('exit', (code) => process.exit(code ?? 0));
}

function newestChange(path) {
  const state = statSync(path);
  const inside = state.isDirectory() ? readdirSync(path) : [];
  return Math.max(state.mtimeMs, ...inside.map((name) => newestChange(join(path, name))));
}

const digest = (file) => createHash('sha256').update(readFileSync(file)).digest('hex');
const noted = (name) => (existsSync(join(notes, name)) ? readFileSync(join(notes, name), 'utf8') : '');

function note(name, text) {
  mkdirSync(notes, { recursive: true });
  writeFileSync(join(notes, name), text);
}
