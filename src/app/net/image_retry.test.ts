import { expect, test, vi } from 'vitest';
import { installImageRetry } from './image_retry';
import { PendingRequests } from './pending_requests';
import { RETRY_DELAYS_MS } from './retry';

test('loads an image again twice before its placeholder is shown, and another image in its place as often', () => {
  vi.useFakeTimers();
  const loaded: string[] = [];
  class FakeImage {
    dataset: { optional?: string } = {};
    style = { visibility: '' };
    constructor(private url: string) {}
    get src() {
      return this.url;
    }
    set src(url) {
      this.url = url;
      loaded.push(url);
    }
  }
  let fail = (_event: object) => {};
  vi.stubGlobal('HTMLImageElement', FakeImage);
  vi.stubGlobal('window', {
    addEventListener: (_type: string, listener: typeof fail) => (fail = listener),
  });
  installImageRetry();
  /** Whether the view of the image learns of the error. */
  const isReported = (target: FakeImage) => {
    const stopPropagation = vi.fn();
    fail({ target, stopPropagation });
    vi.advanceTimersByTime(Math.max(...RETRY_DELAYS_MS));
    expect(target.style.visibility).toBe(''); // hidden only while it waits
    return !stopPropagation.mock.calls.length;
  };
  const image = new FakeImage('https://a/1');
  expect([1, 2, 3].map(() => isReported(image))).toEqual([false, false, true]);
  image.src = 'https://a/2';
  expect([1, 2, 3].map(() => isReported(image))).toEqual([false, false, true]);
  expect(loaded).toEqual([...Array(2).fill('https://a/1'), ...Array(3).fill('https://a/2')]);
  const optional = new FakeImage('https://a/3');
  optional.dataset.optional = '';
  expect([isReported(optional), isReported(new FakeImage('data:image/png'))]).toEqual([
    false,
    true,
  ]);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('ignores repeated taps while a request is pending, and allows another one after an error', async () => {
  const requests = new PendingRequests();
  const errors: unknown[] = [];
  let end = (_error?: Error) => {};
  const task = vi.fn(
    () =>
      new Promise<void>(
        (resolve, reject) => (end = (error) => (error ? reject(error) : resolve())),
      ),
  );
  const tap = (key = 'like') => requests.run(key, task, (error) => errors.push(error));
  const first = tap();
  expect([await tap(), requests.isPending('like'), requests.isPending('follow')]).toEqual([
    false,
    true,
    false,
  ]);
  const lost = new Error('lost');
  end(lost);
  expect([await first, errors, requests.isPending('like')]).toEqual([false, [lost], false]);
  const second = tap();
  end();
  expect([await second, task.mock.calls.length]).toEqual([true, 2]);
});
