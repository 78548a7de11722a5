import { afterAll, afterEach, beforeAll } from 'vitest';
import { endFile, endTest, startFile } from './harness';

// Runs before each test file, while the modules that it imports stay from one file to the next.
beforeAll(startFile);
afterEach(endTest); // windows that stay open go on moving beside all later tests
afterAll(endFile);
