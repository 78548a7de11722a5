import { whenIdle } from '../idle';
import { log } from '../log';
import { AsyncResource } from './async_resource';
import { showErrorMessage } from './error_text';
import { withRetry } from './retry';

/** Shown when the server has a newer version, and no longer the code of this one. */
export const VERSION_OUTDATED = '应用已更新，重新载入后即可继续';
/** Shown when the server has the code and the browser doesn't load it: some never ask again after a failure. */
export const IMPORT_FAILED = '内容没有加载，重新载入后即可继续';

const UNREACHABLE = '请检查网络后重试';

/** What can be fetched before it is needed. */
let preloads: (() => Promise<unknown>)[] = [];

/** Code that comes when it is first needed, and can be asked for again. */
export function lazyImport<T>(load: () => Promise<T>) {
  const code = new AsyncResource(createLoader(load));
  preloads.push(async () => code.failure || code.get());
  return code;
}

/** A step whose code comes with its first use. */
export function lazyFunction<Given extends unknown[], Result>(load: () => Promise<(...given: Given) => Result>) {
  const loadFunction = createLoader(load);
  preloads.push(loadFunction);
  return async (...given: Given) => (await loadFunction().catch(showErrorMessage))?.(...given);
}

/**
 * Loads the code of all pages while nobody needs the processor, so that a tap finds it there. It begins at the end of
 * the list: a module adds its own late code before the modules that import it do, so the sections, which are wanted
 * first, stand last. Ends at a failure: what is missing comes when it is needed.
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

/** A lost style sheet doesn't tell why. What the server has no longer, after an update, is told by `retryableChunks`. */
const isRetryable = (error: unknown) => !(error instanceof Error && error.message.startsWith('404'));

/** Asks the server whether it is there, and whether it has another version by now. */
async function diagnoseFailure(hasFailedBefore: boolean): Promise<string> {
  const page = await fetch('/', { cache: 'no-store' }).catch(() => undefined);
  const newest = page?.ok ? await page.text() : '';
  if (!newest.includes('<title>Lumivar</title>')) return UNREACHABLE; // a network may answer with a page of its own
  // Versions have some scripts in common.
  const scripts = [...document.querySelectorAll<HTMLScriptElement>('script[type="module"][src]')];
  if (scripts.some(({ src }) => !newest.includes(new URL(src).pathname))) return VERSION_OUTDATED;
  return hasFailedBefore ? IMPORT_FAILED : UNREACHABLE;
}
