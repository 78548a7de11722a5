import { buildApplication, endWithNpm, installPackages, root } from './setup.mjs';

installPackages();
buildApplication();
endWithNpm();
process.chdir(root);
process.setSourceMapsEnabled(true);
await import('../dist/server.js');
