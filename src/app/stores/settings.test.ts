/*
 * Checks the theme store, the move of shared preferences to a user, the saving of settings and the
 * eviction of caches, with browser objects replaced by small stubs. The tests work on the same
 * `preferences` object, so a value that one of them stores is still there for the next unless it
 * is removed. Stubbed globals are taken back at the end of the test that set them.
 */
import { expect, test, vi } from 'vitest';
import { saveSettings } from '../ui/save_settings';
import { ToastService } from '../ui/toast';
import { preferences } from './preferences';
import { evictCaches } from './storage_quota';
import { themeStore } from './theme_store';
import { migrateSharedPreferences, userKey } from './user_preferences';

test('follows the theme of the system unless the user selects one, and prints in light colors', () => {
  // Stands in for the media query list: `matches` holds the current answer, and the event target
  // delivers `change`.
  const system = Object.assign(new EventTarget(), { matches: true });
  const root = { dataset: {} as Record<string, string> };
  const stored = new Map<string, string>();
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('matchMedia', () => system);
  vi.stubGlobal('document', { documentElement: root, querySelector: () => null });
  vi.stubGlobal('localStorage', {
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
  themeStore.start();
  // `join` turns a missing stored mode into an empty string, which is why the states for "system"
  // end in a space.
  const state = () =>
    [themeStore.themeMode, root.dataset.theme, stored.get('theme_mode')].join(' ');
  expect(state()).toBe('system dark ');
  system.matches = false;
  system.dispatchEvent(new Event('change'));
  // Starting from "system", three steps go through the whole cycle. The system is light by now, so
  // the last state is light as well.
  const states = ['light', 'dark', 'system'].map(() => {
    themeStore.setThemeMode(themeStore.nextMode);
    return state();
  });
  expect(states).toEqual(['light light light', 'dark dark dark', 'system light ']);
  // With a dark mode selected, only printing can account for the light theme in the loop.
  themeStore.setThemeMode('dark');
  for (const [event, theme] of [
    ['beforeprint', 'light'],
    ['afterprint', 'dark'],
  ]) {
    window.dispatchEvent(new Event(event));
    expect(root.dataset.theme).toBe(theme);
  }
  vi.unstubAllGlobals();
});

test('moves what all users of a device shared to the one who is signed in', async () => {
  await preferences.set('searches', ['甲']);
  // Has to come before `userKey`, which reads the ID when it is called and yields "searches 7"
  // here.
  await preferences.set('user_id', '7');
  await preferences.set(userKey('searches'), ['乙']);
  await migrateSharedPreferences(['searches', 'missing']);
  // The first run removed the shared list, so this one finds nothing to move and doesn't append
  // '甲' again.
  await migrateSharedPreferences(['searches']);
  expect([preferences.getStringList('searches 7'), preferences.has('searches')]).toEqual([
    ['乙', '甲'],
    false,
  ]);
});

test('saves settings, restores defaults, and warns if one lasts for this visit only', async () => {
  const warning = vi.spyOn(ToastService, 'warning').mockImplementation(() => {});
  await preferences.set('size', 3);
  await saveSettings([
    ['size', undefined],
    ['color', 'red'],
  ]);
  expect([preferences.has('size'), preferences.getString('color'), warning.mock.calls]).toEqual([
    false,
    'red',
    [],
  ]);
  // Fails in both ways that a store can: `trySet` resolves to false, while `remove` rejects. Each
  // of the two saves must lead to one warning.
  const store = { trySet: async () => false, remove: () => Promise.reject(new Error('full')) };
  await saveSettings([['color', 'blue']], store);
  await saveSettings([['color', undefined]], store);
  expect(warning).toHaveBeenCalledTimes(2);
});

test('frees space by deleting first what was cached on demand, then the application', async () => {
  const names = new Set(['used', 'version 1', 'version 2']);
  vi.stubGlobal('caches', {
    keys: async () => [...names],
    delete: async (name: string) => names.delete(name),
  });
  const steps = [];
  // Records the result, then the names that are left: first only "used" goes, then both versions
  // at once, and the third call has nothing to delete.
  for (let step = 0; step < 3; step++) steps.push([await evictCaches(), ...names]);
  expect(steps).toEqual([[true, 'version 1', 'version 2'], [true], [false]]);
  vi.unstubAllGlobals();
});
