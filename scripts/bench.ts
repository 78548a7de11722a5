import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { gzipSync } from 'node:zlib';

/** Something to time. `run` is warmed up first; where the very first call matters, put it first in its file. */
export interface Benchmark {
  name: string;
  /** What it should take, as shown beside the result. */
  target: string;
  run?: () => unknown;
  /** How often it runs; by default as often as fits into half a second. */
  iterations?: number;
  /** Measures by itself, and gives milliseconds. */
  measure?: () => Promise<number>;
}

/** What a file in `bench/` offers. */
interface BenchmarkFile {
  benchmarks?: Benchmark[];
  /** Prints a table of its own. */
  report?(): Promise<void>;
}

const script = fileURLToPath(import.meta.url);
const folder = join(dirname(script), 'bench');
const [, , only] = process.argv;

if (only) {
  await runFile(only);
  process.exit(); // what was measured may still be running
} else runAll();

/** Each file in a process of its own, so that none warms up another. */
function runAll() {
  for (const file of readdirSync(folder).sort()) {
    const { status } = spawnSync(process.execPath, [...process.execArgv, script, file], { stdio: 'inherit' });
    if (status !== 0) process.exitCode = 1;
  }
  if (existsSync('dist/web/index.html')) {
    console.log('\nfirst page');
    print('scripts and styles, compressed', `${Math.round(firstPageBytes() / 1000)} kB`, '250 kB');
  }
}

async function runFile(file: string) {
  const { benchmarks = [], report } = (await import(pathToFileURL(join(folder, file)).href)) as BenchmarkFile;
  console.log(`\n${basename(file, '.ts')}`);
  for (const measure of benchmarks) print(measure.name, duration(await time(measure)), measure.target);
  await report?.();
}

async function time({ run = () => {}, iterations, measure }: Benchmark): Promise<number> {
  if (measure) return measure();
  if (iterations === 1) return await elapsed(run, 1);
  const once = Math.max((await elapsed(run, 3)) / 3, 1e-4);
  const count = iterations ?? Math.min(100_000, Math.max(5, Math.ceil(250 / once)));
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

function print(name: string, result: string, target: string) {
  console.log(`  ${name.padEnd(56)} ${result.padStart(10)}   aim ${target}`);
}
