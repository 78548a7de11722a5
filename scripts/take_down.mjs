import { installPackages, run } from './setup.mjs';

installPackages();
run('tsx', ['scripts/take_down.ts', ...process.argv.slice(2)]);
