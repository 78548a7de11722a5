import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { ensureBrowser } from './browsers.mjs';
import { startPostgres } from './postgres.mjs';
import { buildApplication, installPackages, root, run } from './setup.mjs';

installPackages();
const missing = ensureBrowser('Chromium');
if (missing) {
  console.error(missing);
  process.exit(1);
}
const otherBrowsers = { firefox: ensureBrowser('Firefox'), webkit: ensureBrowser('WebKit') };
run('biome', ['check', '.']);
run('tsc', ['--noEmit']);
buildApplication();

const report = join(root, '.cache/tests.json');
rmSync(report, { force: true });
process.env.ALL_TESTS = '1';
process.env.POSTGRES = (await startPostgres())?.url ?? '';
const skipped = {
  ...otherBrowsers,
  postgres: process.env.POSTGRES ? undefined : 'PostgreSQL is not installed: the server is tested with SQLite only.',
};
const projects = ['unit', 'browser', 'speed', ...Object.keys(skipped).filter((name) => !skipped[name])];
run('vitest', [
  'run',
  ...projects.flatMap((name) => ['--project', name]),
  '--reporter=default',
  '--reporter=./scripts/hanging_test_reporter.ts',
  '--reporter=json',
  `--outputFile=${report}`,
]);

for (const reason of Object.values(skipped)) {
  if (reason) console.log(reason);
}
const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'));
console.log(`${numPassedTests} passed, ${numFailedTests} failed`);
