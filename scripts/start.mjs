import { buildApplication, installPackages, stay } from './setup.mjs';

installPackages();
buildApplication();
stay('npx', ['tsx', 'server/main.ts']);
