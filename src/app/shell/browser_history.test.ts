import { beforeAll, expect, test, vi } from 'vitest';
import { syncBrowserHistory } from './browser_history';
import { pages } from './pages';

/** The history of a tab that showed another site before. */
class FakeBrowser extends EventTarget {
  private entries: unknown[] = [null];
  /** Negative once the user has left the application. */
  index = 0;

  get state() {
    return this.entries[this.index];
  }

  replaceState(state: unknown) {
    this.entries[this.index] = state;
  }

  pushState(state: unknown) {
    this.entries.splice(++this.index, Infinity, state);
  }

  go(by: number) {
    setTimeout(() => {
      this.index += by;
      if (this.index >= 0) {
        this.dispatchEvent(Object.assign(new Event('popstate'), { state: this.state }));
      }
    });
  }
}

const browser = new FakeBrowser();

beforeAll(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', browser);
  vi.stubGlobal('history', browser);
  pages.signIn('anna');
  syncBrowserHistory();
});

/** Returns what is open, and the number of steps that back can take. */
async function shown() {
  await vi.advanceTimersByTimeAsync(100);
  const { section, openPages, openOverlays } = pages;
  return [section, ...[...openPages, ...openOverlays].map(({ view }) => view), browser.index].join(
    ' ',
  );
}

async function goBack() {
  browser.go(-1);
  return shown();
}

test('follows pages that close by themselves, and closes no others with them', async () => {
  for (const view of ['list', 'post', 'author']) void pages.open('page', view);
  expect(await shown()).toBe('home list post author 4');
  for (const { id } of pages.openPages.slice(1)) pages.close(id);
  expect(await shown()).toBe('home list 2');
  expect(await goBack()).toBe('home 1');
  pages.showLogin();
  expect(await shown()).toBe('guest 0');
  pages.signIn('anna');
  expect(await shown()).toBe('home 1');
});

test('closes what is open on back, then returns to the first section, and leaves only on a second back', async () => {
  pages.selectSection('tools');
  let mayLeave = false;
  void pages.open('page', 'form', { onBack: () => mayLeave });
  void pages.open('dialog', 'question');
  expect(await shown()).toBe('tools form question 4');
  expect(await goBack()).toBe('tools form 3');
  expect(await goBack()).toBe('tools form 3'); // the user wants to stay
  mayLeave = true;
  expect(await goBack()).toBe('tools 2');
  expect(await goBack()).toBe('home 1');

  expect(await goBack()).toBe('home 0');
  await vi.advanceTimersByTimeAsync(2000); // the user stays
  expect(await shown()).toBe('home 1');
  await goBack();
  expect(await goBack()).toBe('home -1');
});
