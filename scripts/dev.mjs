import { installPackages, stay } from './setup.mjs';

// The server answers requests; the pages come from Vite, which shows every change at once.
installPackages();
stay('tsx', ['watch', 'server/main.ts']);
stay('vite', []);
