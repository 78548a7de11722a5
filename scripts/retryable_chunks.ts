import type { Plugin } from 'vite';

const BEFORE_LINKS = 'const link = document.createElement("link");';

/**
 * Lets code that comes late be fetched as files before it is imported. Chromium never asks again for a module that got
 * lost, as when a phone changes its network; a file can be asked for again.
 */
export function retryableChunks(): Plugin {
  return {
    name: 'retryable-chunks',
    apply: 'build',
    transform: {
      filter: { id: /vite\/preload-helper/ },
      handler(code) {
        if (!code.includes(BEFORE_LINKS)) this.error('Vite loads late code in another way now');
        return `${code.replace(BEFORE_LINKS, `if (!isCss) return fetchFile(dep.href); ${BEFORE_LINKS}`)}\n${fetchFile}`;
      },
    },
  };
}

/** The browser keeps what it brings for the import that follows, and reads it at once, beside the others. */
async function fetchFile(address: string) {
  const reply = await fetch(address);
  if (!reply.ok) throw new Error(`${reply.status} ${address}`);
  await reply.arrayBuffer();
  const link = document.createElement('link');
  document.head.append(Object.assign(link, { rel: 'modulepreload', crossOrigin: '', href: address }));
}
