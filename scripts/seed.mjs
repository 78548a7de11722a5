import { installPackages, run } from './setup.mjs';

installPackages();
run('tsx', ['scripts/seed.ts']);
