/**
 * Converts the list of districts to the table that the region picker loads.
 * Run: npx tsx scripts/generate/regions/region_table.ts
 */
import { readFileSync, writeFileSync } from 'node:fs';
import type { RegionTable } from '../../../src/people/region_picker_state';

const file = (path: string) => new URL(path, import.meta.url);
const rows = readFileSync(file('regions.csv'), 'utf8').trim().split(/\r?\n/).slice(1);
const table: RegionTable = { p: {}, c: {}, d: {} };

for (const row of rows) {
  const [provinceCode, province, cityCode, city, districtCode, name, lat, lon] = row.split(',');
  table.p[provinceCode] = province;
  table.c[provinceCode] ??= {};
  // Counties without a city are listed under "河南省-省直辖县级行政区划".
  table.c[provinceCode][cityCode] = city.replace(`${province}-`, '');
  table.d[cityCode] ??= {};
  table.d[cityCode][districtCode] = { name, lat: Number(lat), lon: Number(lon) };
}

writeFileSync(file('../../../src/people/data/regions.json'), JSON.stringify(table));
