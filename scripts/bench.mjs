import { buildApplication, installPackages, run } from './setup.mjs';

installPackages();
buildApplication();
run('npx', ['tsx', 'scripts/bench.ts']);
