import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { gzipSync } from 'node:zlib';

/** Something to time. `run` is warmed up first; where the very first call matters, put it first in its file. */
export interface Measure {
  name: string;
  /** What it should take, as shown beside the result. */
  aim: string;
  run?: () => unknown;
  /** How often it runs; by default as often as fits into half a second. */
  times?: number;
  /** Measures by itself, and gives milliseconds. */
  figure?: () => Promise<number>;
}

/** What a file in `bench/` offers. */
interface Measured {
  measures?: Measure[];
  /** Prints a table of its own. */
  report?(): Promise<void>;
}

const script = fileURLToPath(import.meta.url);
const folder = join(dirname(script), 'bench');
const [, , only] = process.argv;

if (only) {
  await measureFile(only);
  process.exit(); // what was measured may still be running
} else measureAll();

/** Each file in a process of its own, so that none warms up another. */
function measureAll() {
  for (const file of readdirSync(folder).sort()) {
    const { status } = spawnSync(process.execPath, [...process.execArgv, script, file], { stdio: 'inherit' });
    if (status !== 0) process.exitCode = 1;
  }
  if (existsSync('dist/web/index.html')) {
    console.log('\nfirst page');
    print('scripts and styles, compressed', `${Math.round(firstPageBytes() / 1000)} kB`, '250 kB');
  }
}

async function measureFile(file: string) {
  const { measures = [], report } = (await import(pathToFileURL(join(folder, file)).href)) as Measured;
  console.log(`\n${basename(file, '.ts')}`);
  for (const measure of measures) print(measure.name, duration(await time(measure)), measure.aim);
  await report?.();
}

async function time({ run = () => {}, times, figure }: Measure): Promise<number> {
  if (figure) return figure();
  if (times === 1) return await elapsed(run, 1);
  const once = Math.max((await elapsed(run, 3)) / 3, 1e-4);
  const count = times ?? Math.min(100_000, Math.max(5, Math.ceil(250 / once)));
  await elapsed(run, count);
  return (await elapsed(run, count)) / count;
}

async function elapsed(run: () => unknown, count: number): Promise<number> {
  const start = performance.now();
  for (let i = 0; i < count; i++) {
    const result = run();
    if (result instanceof Promise) await result;
  }
  return performance.now() - start;
}

/** What index.html names, and what those scripts import before they run. */
function firstPageBytes(): number {
  const html = readFileSync('dist/web/index.html', 'utf8');
  const files = [...html.matchAll(/(?:src|href)="(\/assets\/[^"]+\.(?:js|css))"/g)].map(([, name]) => name);
  return files.reduce((sum, name) => sum + gzipSync(readFileSync(`dist/web${name}`)).length, 0);
}

function duration(ms: number): string {
  return ms < 0.1 ? `${(ms * 1000).toFixed(1)} µs` : `${ms.toFixed(ms < 10 ? 2 : 0)} ms`;
}

function print(name: string, result: string, aim: string) {
  console.log(`  ${name.padEnd(56)} ${result.padStart(10)}   aim ${aim}`);
}
