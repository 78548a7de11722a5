import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { AsyncResource } from '../app/net/async_resource';
import { RegionPickerState, type RegionTable } from './region_picker_state';

const table: RegionTable = JSON.parse(
  readFileSync(new URL('data/regions.json', import.meta.url), 'utf8'),
);

test('selects a place in three steps, and marks the current one, also when going back', async () => {
  const place = { provinceCode: '510000', cityCode: '510100', districtCode: '510104' };
  const pick = new RegionPickerState(place, new AsyncResource(async () => table));
  await pick.start();
  expect([pick.rows.length, pick.rows[0], pick.currentCode]).toEqual([
    34,
    ['110000', '北京市'],
    '510000',
  ]);
  pick.select('510000');
  expect(pick.currentCode).toBe('510100');
  pick.select('510100');
  expect(pick.currentCode).toBe('510104');
  expect(pick.title).toBe('选择区县 (成都市)');
  pick.back();
  expect([pick.title, pick.currentCode]).toEqual(['选择城市 (四川省)', '510100']);
  pick.back();
  expect([pick.title, pick.currentCode]).toEqual(['选择省份', '510000']);
  pick.select('510000');
  pick.select('510100');
  const selected = pick.select('510107');
  expect(selected?.fullAddress).toBe('四川省 成都市 武侯区');
  expect(selected?.latitude).toBeCloseTo(30.6, 0);
  expect(selected?.longitude).toBeCloseTo(104, 0);
});

test.each([
  ['420000', '429000', '429004', '省直辖县级行政区划', '湖北省 仙桃市', 113.4],
  ['650000', '659000', '659001', '自治区直辖县级行政区划', '新疆维吾尔自治区 石河子市', 86.0],
])(
  'gives a district without a city its own coordinates and a short address: %s',
  async (province, city, district, group, address, longitude) => {
    const pick = new RegionPickerState({}, new AsyncResource(async () => table));
    await pick.start();
    pick.select(province);
    expect(new Map(pick.rows).get(city)).toBe(group);
    pick.select(city);
    const place = pick.select(district)!;
    expect(place.fullAddress).toBe(address);
    expect(Math.abs(place.longitude - longitude)).toBeLessThan(0.2);
  },
);

test('has districts with coordinates in China for every city of every province', () => {
  for (const [code, cities] of Object.entries(table.c)) {
    expect(table.p[code]).toBeTruthy();
    for (const city of Object.keys(cities)) {
      const districts = Object.values(table.d[city] ?? {});
      expect(districts.length, cities[city]).toBeGreaterThan(0);
      expect(districts.every(({ lat, lon }) => lat > 3 && lat < 54 && lon > 73 && lon < 136)).toBe(
        true,
      );
    }
  }
});

test('loads the table again after a failure', async () => {
  let tries = 0;
  const regions = new AsyncResource(async () =>
    tries++ ? table : Promise.reject(new Error('没有网络')),
  );
  const pick = new RegionPickerState({}, regions);
  await pick.start();
  expect([regions.failure, pick.rows.length]).toEqual(['没有网络', 0]);
  await pick.start();
  expect([regions.failure, pick.rows.length]).toEqual(['', 34]);
});
