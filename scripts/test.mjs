import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { provideBrowser } from './browsers.mjs';
import { startPostgres } from './postgres.mjs';
import { buildApplication, installPackages, root, run } from './setup.mjs';

installPackages();
if (!provideBrowser('Chromium')) process.exit(1);
run('biome', ['check', '.']);
run('tsc', ['--noEmit']);
buildApplication();

const report = join(root, '.cache/tests.json');
rmSync(report, { force: true });
process.env.POSTGRES = (await startPostgres())?.url ?? '';
const postgres = process.env.POSTGRES ? ['--project', 'postgres'] : [];
if (!postgres.length) console.log('PostgreSQL is not installed: the server is tested with SQLite only.');
run('vitest', [
  'run',
  '--project',
  'unit',
  '--project',
  'browser',
  ...postgres,
  '--reporter=default',
  '--reporter=json',
  `--outputFile=${report}`,
]);

const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'));
console.log(`${numPassedTests} passed, ${numFailedTests} failed`);
