import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

/** Writes the service worker beside the built application, with the scripts, styles and tables of this build. */
export function serviceWorker(): Plugin {
  return {
    name: 'service-worker',
    apply: 'build',
    enforce: 'post', // when Vite has dropped the scripts that only stood for styles
    generateBundle(_options, bundle) {
      const isNeeded = (name: string) => /\.(js|css|json)$/.test(name);
      const files = Object.keys(bundle).filter(isNeeded);
      const others = Object.keys(bundle).filter((name) => !isNeeded(name));
      const version = createHash('sha256').update(files.join()).digest('hex').slice(0, 12);
      const source = readFileSync('src/app/service_worker.js', 'utf8')
        .replace('__VERSION__', version)
        .replace("['__FILES__']", JSON.stringify(['/', ...files.map(pathOf)]))
        .replace("['__OTHERS__']", JSON.stringify(others.map(pathOf)));
      this.emitFile({ type: 'asset', fileName: 'service_worker.js', source });
    },
  };
}

const pathOf = (name: string) => `/${name}`;
