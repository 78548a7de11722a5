import { installPackages, root } from '../setup.mjs';

// Runs a script of this folder without a build, as `npm run seed` does.
const [script] = process.argv.splice(2, 1);
installPackages();
process.chdir(root);
await import('tsx'); // enables imports of TypeScript files
const { StartupError } = await import('../../server/settings.ts');
await import(`./${script}.ts`).catch((error) => {
  console.error(error instanceof StartupError ? error.message : error);
  process.exit(1);
});
