import { installPackages, runInBackground } from './setup.mjs';

// The server handles API requests, and Vite serves the pages with hot reloading.
installPackages();
runInBackground('tsx', ['watch', 'server/main.ts']);
runInBackground('vite', []);
