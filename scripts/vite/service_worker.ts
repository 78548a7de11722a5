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
      const neededFiles: Record<string, string> = {};
      const otherFiles: Record<string, string> = {};
      for (const name of Object.keys(bundle)) {
        if (!name.startsWith('assets/')) continue;
        const files = /\.(js|css|json)$/.test(name) ? neededFiles : otherFiles;
        files[`/${name}`] = hashOf(readFileSync(join(dir!, name)));
      }
      const needed = JSON.stringify(neededFiles);
      const source = readFileSync('src/app/service_worker.js', 'utf8')
        .replace('__VERSION__', hashOf(needed).slice(0, 12))
        .replace("'__FILES__'", needed)
        .replace("'__OTHERS__'", JSON.stringify(otherFiles));
      await writeFile(join(dir!, 'service_worker.js'), source);
    },
  };
}

const hashOf = (content: string | Buffer) => createHash('sha256').update(content).digest('base64');
