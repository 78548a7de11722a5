import { buildApplication, installPackages } from './setup.mjs';

installPackages();
buildApplication();
