import { buildApplication, installPackages, stay } from './setup.mjs';

installPackages();
buildApplication();
stay('tsx', ['server/main.ts']);
