import { whenIdle } from '../idle';
import { log } from '../log';
import { AsyncResource } from './async_resource';
import { showErrorMessage } from './error_text';
import { withRetry } from './retry';

/** Shown when the server has a newer version, and no longer the code of this one. */
export const VERSION_OUTDATED = '应用已更新，重新载入后即可继续';
/** Shown if the server has the code but the browser doesn't load it: some never retry imports. */
export const IMPORT_FAILED = '内容没有加载，重新载入后即可继续';

const UNREACHABLE = '请检查网络后重试';

let preloads: (() => Promise<unknown>)[] = [];

/** Creates a resource for code that is loaded on first use and can be retried. */
export function lazyImport<T>(load: () => Promise<T>) {
  const code = new AsyncResource(createLoader(load));
  preloads.push(async () => code.failure || code.get());
  return code;
}

/** Wraps a function whose code is loaded on its first call. */
export function lazyFunction<Args extends unknown[], Result>(
  load: () => Promise<(...args: Args) => Result>,
) {
  const loadFunction = createLoader(load);
  preloads.push(loadFunction);
  return async (...args: Args) => (await loadFunction().catch(showErrorMessage))?.(...args);
}

/**
 * Preloads the code of all pages while the browser is idle. Starts at the end of the list: a module
 * registers its lazy code before the modules that import it do, so the sections, which are needed
 * first, come last. Stops at the first error; missing code is loaded on demand.
 */
export async function preloadCode() {
  while (preloads.length) {
    const batch = preloads.reverse();
    preloads = [];
    for (const preload of batch) {
      await new Promise<void>(whenIdle);
      await preload();
    }
  }
}

function createLoader<T>(load: () => Promise<T>): () => Promise<T> {
  let hasFailed = false;
  return async () => {
    try {
      return await withRetry(load, isRetryable);
    } catch (error) {
      log.warn('应用的一部分没有加载', error);
      const reason = await diagnoseFailure(hasFailed);
      hasFailed = true;
      throw new Error(reason);
    }
  };
}

/**
 * Scripts that the server lacks since an update fail with "404" (`retryableChunks`). Style sheets
 * fail without a reason.
 */
const isRetryable = (error: unknown) =>
  !(error instanceof Error && error.message.startsWith('404'));

/** Asks the server whether it is reachable, and whether it has another version by now. */
async function diagnoseFailure(hasFailedBefore: boolean): Promise<string> {
  const page = await fetch('/', { cache: 'no-store' }).catch(() => undefined);
  const newest = page?.ok ? await page.text() : '';
  // A captive portal may respond with a page of its own.
  if (!newest.includes('<title>Lumivar</title>')) return UNREACHABLE;
  // Versions have some scripts in common.
  const scripts = [...document.querySelectorAll<HTMLScriptElement>('script[type="module"][src]')];
  if (scripts.some(({ src }) => !newest.includes(new URL(src).pathname))) return VERSION_OUTDATED;
  return hasFailedBefore ? IMPORT_FAILED : UNREACHABLE;
}
