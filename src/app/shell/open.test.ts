import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AsyncResource } from '../net/async_resource';
import { openPage } from './open';
import { pages } from './pages';

beforeEach(() => {
  vi.useFakeTimers();
  pages.signIn('anna');
});
afterEach(() => {
  pages.signOut();
  vi.useRealTimers();
});

const loadedAfter = (ms: number) =>
  new AsyncResource(() => new Promise<string>((resolve) => setTimeout(resolve, ms, 'code')));
const views = () => pages.openPages.map(({ view }) => view);

test('opens a page once its code is loaded, or with a loading indicator after a moment, but once for two taps', async () => {
  const quick = loadedAfter(50);
  const slow = loadedAfter(5000);
  for (let tap = 0; tap < 2; tap++) void openPage('quick', { needs: quick });
  await vi.advanceTimersByTimeAsync(40);
  expect(views()).toEqual([]);
  await vi.advanceTimersByTimeAsync(20);
  expect(views()).toEqual(['quick']);
  void openPage('quick again', { needs: quick });
  expect(views()).toEqual(['quick', 'quick again']);
  void openPage('slow', { needs: slow });
  await vi.advanceTimersByTimeAsync(110);
  expect(views()).toEqual(['quick', 'quick again', 'slow']);
});

test('does not open a page over another one that the user has opened meanwhile', async () => {
  const late = openPage('late', { needs: loadedAfter(50) });
  void openPage('other');
  await vi.advanceTimersByTimeAsync(200);
  expect([await late, views()]).toEqual([undefined, ['other']]);
});
