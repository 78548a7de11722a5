import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, gzip } from 'node:zlib';
import type { Plugin } from 'vite';

const ENCODINGS = { br: promisify<Buffer, Buffer>(brotliCompress), gz: promisify<Buffer, Buffer>(gzip) };

/** Writes scripts, styles and tables compressed too, beside themselves: the server has no need to do it for visitors. */
export function precompressAssets(): Plugin {
  return {
    name: 'precompress-assets',
    apply: 'build',
    async writeBundle({ dir }, bundle) {
      const files = Object.keys(bundle).filter((name) => /^assets\/.*\.(js|css|json)$/.test(name));
      await Promise.all(files.map((name) => compress(join(dir!, name))));
    },
  };
}

async function compress(file: string) {
  const content = await readFile(file);
  for (const [ending, encode] of Object.entries(ENCODINGS)) await writeFile(`${file}.${ending}`, await encode(content));
}
