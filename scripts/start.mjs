import { buildApplication, exitWithNpm, installPackages, root } from './setup.mjs';

installPackages();
buildApplication();
exitWithNpm();
process.chdir(root);
process.setSourceMapsEnabled(true);
await import('../dist/server.js');
