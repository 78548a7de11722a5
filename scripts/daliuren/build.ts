/** Writes what the application says of each of the 720 lessons of 大六壬: `npx tsx scripts/daliuren/build.ts`. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { allLessonEntries } from './lesson_entry';

const folder = new URL('../../src/charts/daliuren/engine/data/', import.meta.url);
mkdirSync(folder, { recursive: true });
const lines = allLessonEntries().map((entry) => JSON.stringify(entry));
writeFileSync(new URL('lesson_reference.json', folder), `[\n${lines.join(',\n')}\n]\n`);
