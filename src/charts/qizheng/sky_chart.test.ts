import { expect, test } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { computeQizhengChart } from './engine/compute';
import { DEFAULT_QIZHENG_SETTINGS } from './engine/settings';
import { buildSkyChartData } from './sky_chart';

const birthMoment = LocalDateTime.parse('2000-03-20 15:36');
const skyOf = (changes = {}) => {
  const settings = { ...DEFAULT_QIZHENG_SETTINGS, ...changes };
  const place = { latitude: 30, longitude: 120 };
  const request = { gender: '男', birthMoment, secondMoment: birthMoment, useTrueSolarTime: false, settings, ...place };
  return buildSkyChartData(computeQizhengChart(request), place.latitude);
};

test('the sky at the March equinox', () => {
  const { planets, solarTerms, asterisms, gridLines } = skyOf();
  expect([planets.length, solarTerms.length, asterisms.length, gridLines.length]).toEqual([11, 24, 315, 0]);
  const [equinox, , , , , , solstice] = solarTerms.map(({ point }) => point);
  expect(equinox.x).toBeCloseTo(600, 6);
  expect(Math.hypot(solstice.x, solstice.y)).toBeCloseTo(((90 - 23.44) * 600) / 90, 0);
  expect(planets[0].point.x).toBeCloseTo(600, 1);
  expect(planets[0].point.y).toBeCloseTo(0, 1);
});

test('the horizon grid meets the equator 60 degrees high in the south at latitude 30', () => {
  const { gridLines } = skyOf({ skyChartStyle: '地平网格（仿简平仪）' });
  expect(gridLines).toHaveLength(15);
  const south = gridLines.flatMap(({ labels }) => labels).find(({ text }) => text === '南')!;
  expect(Math.hypot(south.point.x, south.point.y)).toBeCloseTo(600, 6);
});

test('a mirrored sky turns every y around', () => {
  const toggles = { ...DEFAULT_QIZHENG_SETTINGS.skyChartToggles };
  const [plain, mirrored] = [false, true].map((mirror) => skyOf({ skyChartToggles: { ...toggles, 3: mirror } }));
  expect(mirrored.planets[1].point.y).toBeCloseTo(-plain.planets[1].point.y, 9);
  expect(mirrored.ring.layerRotation).toBeCloseTo(-plain.ring.layerRotation, 9);
});

test("with 计南罗北 the nodes have each other's names", () => {
  const places = (luojiReversed: boolean) =>
    Object.fromEntries(skyOf({ luojiReversed }).planets.map(({ name, point }) => [name, point]));
  const [plain, exchanged] = [places(false), places(true)];
  expect(exchanged).toEqual({ ...plain, 计: plain.罗, 罗: plain.计 });
});
