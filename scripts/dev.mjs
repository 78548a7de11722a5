import { installPackages, stay } from './setup.mjs';

// The server handles API requests, and Vite serves the pages with hot reloading.
installPackages();
stay('tsx', ['watch', 'server/main.ts']);
stay('vite', []);
