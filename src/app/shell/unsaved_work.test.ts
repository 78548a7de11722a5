import { observable, runInAction } from 'mobx';
import { beforeEach, expect, test, vi } from 'vitest';
import { Lifetime } from '../lifetime';
import { preferences } from '../stores/preferences';
import { hasUnsavedChanges, restoreAllBackups, UnsavedWorkBackup } from './unsaved_work';

let areLocksHidden = false;
vi.mock('../platform/tab_locks', async (original) => {
  const real = await original<typeof import('../platform/tab_locks')>();
  return { ...real, heldLocks: async () => (areLocksHidden ? [] : real.heldLocks()) };
});

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: true }));
  vi.stubGlobal('navigator', {});
  vi.stubGlobal('BroadcastChannel', undefined);
  await preferences.remove('texts');
});

/** Opens a tab in which a text is edited. */
function open(text = '') {
  const backup = new UnsavedWorkBackup<{ text: string }>('texts');
  const life = new Lifetime();
  life.onEnd(backup.release);
  const written = observable.box(text);
  backup.autosave(life, () => (written.get() ? { text: written.get() } : undefined));
  return {
    backup,
    close: () => life.end(),
    write: (text: string) => runInAction(() => written.set(text)),
  };
}

const storedTexts = () =>
  (preferences.getStringList('texts') ?? []).map((text) => JSON.parse(text).text);
const settled = () => vi.advanceTimersByTimeAsync(1000);

async function takeOver({ backup } = open()) {
  const [taken] = await Promise.all([backup.restore(), settled()]);
  return taken?.text;
}

test('keeps one copy of what is written when its tab closes, and restores it in one other tab', async () => {
  const one = open();
  const two = open();
  one.write('甲');
  two.write('乙');
  await settled();
  one.write('甲甲');
  // A phone puts the browser in the background.
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(storedTexts).toEqual(['乙', '甲甲']);
  const later = open();
  expect(await takeOver(later)).toBeUndefined(); // both are still being edited

  one.write('甲乙');
  one.close();
  expect(await takeOver(later)).toBe('甲乙');
  expect(await takeOver()).toBeUndefined();
  await later.backup.clear();
  expect(storedTexts()).toEqual(['乙']);
});

test('restores work in only one of two tabs that look for it at once, even if they see no locks', async () => {
  const one = open('甲');
  await settled();
  one.close();
  areLocksHidden = true;
  const taken = await Promise.all(
    [1, 2].map(() => new UnsavedWorkBackup<{ text: string }>('texts').restore()),
  );
  areLocksHidden = false;
  expect(taken.filter(Boolean)).toMatchObject([{ text: '甲' }]);
});

test('leaves no copy of what is saved or discarded, however soon', async () => {
  const one = open('甲');
  await settled();
  one.write('');
  await settled();
  expect(storedTexts()).toEqual([]);
  one.write('乙');
  await one.backup.clear();
  one.close();
  await settled();
  expect(storedTexts()).toEqual([]);
});

test('lets the browser ask before it closes the tab only if changes would be lost', async () => {
  vi.spyOn(preferences, 'isPersistent', 'get').mockReturnValue(true);
  const one = open();
  expect(hasUnsavedChanges()).toBe(false);
  one.write('甲');
  expect(hasUnsavedChanges()).toBe(true);
  await settled();
  expect(hasUnsavedChanges()).toBe(false);
});

test('reopens everything that closed tabs left, one after another, even after work that stays unsaved', async () => {
  for (const text of ['甲', '乙', '丙']) {
    const one = open(text);
    await settled();
    one.close();
  }
  const opened: string[] = [];
  const done = restoreAllBackups(
    () => new UnsavedWorkBackup<{ text: string }>('texts'),
    async ({ text }, backup) => {
      opened.push(text);
      if (text !== '丙') await backup.clear();
    },
  );
  await Promise.all([done, vi.advanceTimersByTimeAsync(5000)]);
  expect(opened).toEqual(['丙', '乙', '甲']);
  expect(storedTexts()).toEqual(['丙']);
});

test('opens nothing above the login if the session ends meanwhile, but when the user signs in again', async () => {
  await preferences.set('user_id', '1');
  const one = open('甲');
  await settled();
  one.close();
  const opened: string[] = [];
  const restore = () =>
    restoreAllBackups(
      () => new UnsavedWorkBackup<{ text: string }>('texts'),
      async ({ text }) => opened.push(text),
    );
  const interrupted = restore();
  await preferences.remove('user_id');
  await Promise.all([interrupted, vi.advanceTimersByTimeAsync(5000)]);
  expect([opened, storedTexts()]).toEqual([[], ['甲']]);
  await preferences.set('user_id', '1');
  await Promise.all([restore(), vi.advanceTimersByTimeAsync(5000)]);
  expect(opened).toEqual(['甲']);
});

test('keeps unsaved work for its user while others are signed in', async () => {
  await preferences.set('user_id', '1');
  const one = open('甲');
  await settled();
  await preferences.set('user_id', '2');
  one.close();
  expect(await takeOver()).toBeUndefined();
  await preferences.set('user_id', '1');
  expect(await takeOver()).toBe('甲');
});
