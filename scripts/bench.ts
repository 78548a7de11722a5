import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { gzipSync } from 'node:zlib';

/**
 * A function to time. It is warmed up unless `iterations` is 1. To time a cold start, put the
 * benchmark first in its file.
 */
export interface Benchmark {
  name: string;
  /** Target duration, printed beside the result. */
  target: string;
  run?: () => unknown;
  /** Number of runs; by default, as many as fit into half a second. */
  iterations?: number;
  /** Measures the duration itself, in milliseconds. Replaces `run`. */
  measure?: () => Promise<number>;
}

/** The exports of a file in `bench/`. */
interface BenchmarkFile {
  benchmarks?: Benchmark[];
  /** Prints its own table of results. */
  report?(): Promise<void>;
}

const script = fileURLToPath(import.meta.url);
const folder = join(dirname(script), 'bench');
const [, , requestedFile] = process.argv;

if (requestedFile) {
  await runFile(requestedFile);
  process.exit(); // the measured code may still be running
} else runAll();

/** Runs each file in its own process, so that none warms up another. */
function runAll() {
  const files = readdirSync(folder).filter((name) => name.endsWith('.ts'));
  for (const file of files.sort()) {
    const { status } = spawnSync(process.execPath, [...process.execArgv, script, file], {
      stdio: 'inherit',
    });
    if (status !== 0) process.exitCode = 1;
  }
  if (existsSync('dist/web/index.html')) {
    console.log('\nfirst page');
    print('scripts and styles, compressed', `${Math.round(firstPageBytes() / 1000)} kB`, '250 kB');
  }
}

async function runFile(file: string) {
  const { benchmarks = [], report } = (await import(
    pathToFileURL(join(folder, file)).href
  )) as BenchmarkFile;
  console.log(`\n${basename(file, '.ts')}`);
  for (const benchmark of benchmarks) {
    print(benchmark.name, duration(await time(benchmark)), benchmark.target);
  }
  await report?.();
}

async function time({ run = () => {}, iterations, measure }: Benchmark): Promise<number> {
  if (measure) return measure();
  if (iterations === 1) return await elapsed(run, 1);
  const estimate = Math.max((await elapsed(run, 3)) / 3, 1e-4);
  const count = iterations ?? Math.min(100_000, Math.max(5, Math.ceil(250 / estimate)));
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

/**
 * Returns the compressed size of the files that index.html references, static imports of its
 * scripts included.
 */
function firstPageBytes(): number {
  const html = readFileSync('dist/web/index.html', 'utf8');
  const files = [...html.matchAll(/(?:src|href)="(\/assets\/[^"]+\.(?:js|css))"/g)].map(
    ([, name]) => name,
  );
  return files.reduce((sum, name) => sum + gzipSync(readFileSync(`dist/web${name}`)).length, 0);
}

function duration(ms: number): string {
  return ms < 0.1 ? `${(ms * 1000).toFixed(1)} µs` : `${ms.toFixed(ms < 10 ? 2 : 0)} ms`;
}

function print(name: string, result: string, target: string) {
  console.log(`  ${name.padEnd(56)} ${result.padStart(10)}   target ${target}`);
}
