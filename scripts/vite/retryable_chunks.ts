import type { Plugin } from 'vite';

const BEFORE_LINKS = 'const link = document.createElement("link");';

/**
 * Fetches lazy chunks as files before they are imported. Chromium never retries a module that
 * failed to load, for example when a phone changed its network; a file can be fetched again.
 */
export function retryableChunks(): Plugin {
  return {
    name: 'retryable-chunks',
    apply: 'build',
    transform: {
      filter: { id: /vite\/preload-helper/ },
      handler(code) {
        if (!code.includes(BEFORE_LINKS)) this.error('The preload helper of Vite has changed');
        return `${code.replace(BEFORE_LINKS, `if (!isCss) return fetchFile(dep.href); ${BEFORE_LINKS}`)}\n${fetchFile}`;
      },
    },
  };
}

/** Caches a file for the import that follows, and lets browsers parse the files in parallel. */
async function fetchFile(url: string) {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`${response.status} ${url}`);
  await response.arrayBuffer();
  const link = document.createElement('link');
  document.head.append(Object.assign(link, { rel: 'modulepreload', crossOrigin: '', href: url }));
}
