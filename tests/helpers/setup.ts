import { afterAll, afterEach, beforeAll } from 'vitest';
import { setUpFile, tearDownFile, tearDownTest } from './harness';

// Runs before each test file. The modules that it imports are shared by all files.
beforeAll(setUpFile);
afterEach(tearDownTest); // open windows would keep running during all later tests
afterAll(tearDownFile);
