import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { buildApplication, installPackages, root, run } from './setup.mjs';
import { ensureBrowser } from './test_kit/browsers.mjs';
import { startPostgres } from './test_kit/postgres.mjs';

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
  postgres: process.env.POSTGRES
    ? undefined
    : 'PostgreSQL is not installed: the server is tested with SQLite only.',
};
const projects = [
  'unit',
  'browser',
  'speed',
  ...Object.keys(skipped).filter((name) => !skipped[name]),
];
run('vitest', [
  'run',
  ...projects.flatMap((name) => ['--project', name]),
  '--reporter=default',
  '--reporter=./scripts/test_kit/hanging_test_reporter.ts',
  '--reporter=json',
  `--outputFile=${report}`,
]);

for (const reason of Object.values(skipped)) {
  if (reason) console.log(reason);
}
const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'));
console.log(`${numPassedTests} passed, ${numFailedTests} failed`);
