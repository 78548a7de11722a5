import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Plugin } from 'vite';

/** Adds the service worker to the build, with the hashes of all files of this build. */
export function serviceWorker(): Plugin {
  return {
    name: 'service-worker',
    apply: 'build',
    async writeBundle({ dir }, bundle) {
      const files = Object.keys(bundle).filter((name) => name.startsWith('assets/'));
      const isNeeded = (name: string) => /\.(js|css|json)$/.test(name);
      const hashes = (names: string[]) =>
        JSON.stringify(Object.fromEntries(names.map((name) => [`/${name}`, hashOf(readFileSync(join(dir!, name)))])));
      const needed = hashes(files.filter(isNeeded));
      const source = readFileSync('src/app/service_worker.js', 'utf8')
        .replace('__VERSION__', hashOf(needed).slice(0, 12))
        .replace("'__FILES__'", needed)
        .replace("'__OTHERS__'", hashes(files.filter((name) => !isNeeded(name))));
      await writeFile(join(dir!, 'service_worker.js'), source);
    },
  };
}

const hashOf = (content: string | Buffer) => createHash('sha256').update(content).digest('base64');
