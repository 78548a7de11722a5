import { exitWithNpm, installPackages, runInBackground } from './setup.mjs';

// The server handles API requests, and Vite serves the pages with hot reloading.
installPackages();
exitWithNpm();
runInBackground('tsx', ['watch', 'server/main.ts']);
runInBackground('vite', []);
