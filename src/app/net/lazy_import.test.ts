import { beforeEach, expect, test, vi } from 'vitest';
import { IMPORT_FAILED, lazyImport, VERSION_OUTDATED } from './lazy_import';
import { RETRY_DELAYS_MS } from './retry';

const UNREACHABLE = '请检查网络后重试';
const pageWith = (script: string) =>
  `<title>Lumivar</title><script src="/assets/${script}.js"></script>`;

beforeEach(() => {
  RETRY_DELAYS_MS.fill(0);
  const scripts = [{ src: 'https://example.org/assets/start-1.js' }];
  vi.stubGlobal('document', { querySelectorAll: () => scripts });
});

test.each([
  ['the server is unreachable', undefined, [UNREACHABLE, UNREACHABLE]],
  ['a captive portal responds', '<title>Hotel</title>', [UNREACHABLE, UNREACHABLE]],
  ['the server has a newer version', pageWith('start-2'), [VERSION_OUTDATED, VERSION_OUTDATED]],
  ['the browser keeps a failed import', pageWith('start-1'), [UNREACHABLE, IMPORT_FAILED]],
])('says what to do when code does not load because %s', async (_, page, reasons) => {
  vi.stubGlobal('fetch', async () => (page ? new Response(page) : Promise.reject(new TypeError())));
  const code = lazyImport(() =>
    Promise.reject(new TypeError('Failed to fetch dynamically imported module')),
  );
  const failures: string[] = [];
  for (let attempt = 0; attempt < 2; attempt++) {
    await code.load();
    failures.push(code.failure);
  }
  expect(failures).toEqual(reasons);
});

test('loads code again after a lost connection, unless the server lacks it since an update', async () => {
  vi.stubGlobal('fetch', async () => new Response(pageWith('start-2')));
  const attemptsAfter = async (error: Error) => {
    const load = vi.fn().mockRejectedValueOnce(error).mockResolvedValue('code');
    const code = lazyImport<string>(load);
    await code.start();
    return [load.mock.calls.length, code.value];
  };
  expect(await attemptsAfter(new TypeError())).toEqual([2, 'code']);
  expect(await attemptsAfter(new Error('404 /assets/a.js'))).toEqual([1, undefined]);
});
