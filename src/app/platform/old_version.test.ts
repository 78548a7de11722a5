import { afterEach, expect, test, vi } from 'vitest';
import { mayOldVersionRun } from './old_version';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['the newest version is installed', {}, true, false],
  ['a newer version waits', { waiting: {} }, true, true],
  ['a newer version is being installed', { installing: {} }, true, true],
  ['the device is offline', {}, false, true],
])('an old version may run: %s', async (_, workers, online, expected) => {
  const update = () => (online ? Promise.resolve() : Promise.reject(new TypeError()));
  const getRegistration = async () => ({ update, ...workers });
  vi.stubGlobal('navigator', { serviceWorker: { getRegistration } });
  expect(await mayOldVersionRun()).toBe(expected);
});
