import { afterAll, afterEach, beforeAll } from 'vitest';
import { endFile, endTest, startFile } from './harness';

// Runs before each test file. The modules that it imports are shared by all files.
beforeAll(startFile);
afterEach(endTest); // open windows would keep running during all later tests
afterAll(endFile);
