import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, gzip } from 'node:zlib';
import type { Plugin } from 'vite';

const ENCODINGS = {
  br: promisify<Buffer, Buffer>(brotliCompress),
  gz: promisify<Buffer, Buffer>(gzip),
};

/**
 * Writes compressed copies of scripts, styles and JSON tables, so that the server needn't compress
 * them per request.
 */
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
  for (const [extension, encode] of Object.entries(ENCODINGS)) {
    await writeFile(`${file}.${extension}`, await encode(content));
  }
}
