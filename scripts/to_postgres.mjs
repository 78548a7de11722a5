import { installPackages, run } from './setup.mjs';

installPackages();
run('tsx', ['scripts/to_postgres.ts']);
