/**
 * Generates the hexagram data that the application loads: liuyao.json has the constant properties
 * of the 64 hexagrams, guaci.json their judgments for the daily card.
 * Run: npx tsx scripts/generate/hexagrams/build.ts
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { hexagrams } from '../../../src/charts/casting/hexagrams';
import { hexagramRow } from './rows';
import { readZhouyi } from './zhouyi';

const texts = readZhouyi();
const rows = Object.fromEntries(
  hexagrams.map((hexagram, i) => [hexagram.id, hexagramRow(hexagram, texts[i])]),
);
const judgements = hexagrams.map(({ number, shortName }, i) => ({
  number,
  name: shortName,
  guaCi: texts[i].judgement,
}));

const folder = new URL('../../../src/charts/casting/data/', import.meta.url);
mkdirSync(folder, { recursive: true });
write('liuyao.json', rows);
write('guaci.json', judgements);

/** Writes one entry per line, so that diffs show which ones have changed. */
function write(name: string, data: object) {
  const entries = Object.entries(data).map(([key, value]) =>
    Array.isArray(data) ? JSON.stringify(value) : `${JSON.stringify(key)}:${JSON.stringify(value)}`,
  );
  const [open, close] = Array.isArray(data) ? '[]' : '{}';
  writeFileSync(new URL(name, folder), `${open}\n${entries.join(',\n')}\n${close}\n`);
}
