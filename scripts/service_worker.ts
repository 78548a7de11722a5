import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

/** Writes the service worker beside the built application, with the scripts and styles of this build. */
export function serviceWorker(): Plugin {
  return {
    name: 'service-worker',
    apply: 'build',
    enforce: 'post', // when Vite has dropped the scripts that only stood for styles
    generateBundle(_options, bundle) {
      const files = Object.keys(bundle).filter((name) => /\.(js|css)$/.test(name));
      const version = createHash('sha256').update(files.join()).digest('hex').slice(0, 12);
      const source = readFileSync('src/app/service_worker.js', 'utf8')
        .replace('__VERSION__', version)
        .replace("['__FILES__']", JSON.stringify(['/', ...files.map((name) => `/${name}`)]));
      this.emitFile({ type: 'asset', fileName: 'service_worker.js', source });
    },
  };
}
