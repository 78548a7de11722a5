import { buildApplication, installPackages, run } from './setup.mjs';

installPackages();
buildApplication();
run('tsx', ['scripts/bench.ts']);
