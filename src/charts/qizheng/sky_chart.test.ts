import { expect, test } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { mod } from '../../calendar_core/core/numbers';
import { computeQizhengChart } from './engine/compute';
import { DEFAULT_QIZHENG_SETTINGS, type QizhengSettings } from './engine/settings';
import { skyChartOf } from './sky_chart';
import { drawWheel } from './wheel/draw_wheel';
import * as painters from './wheel/sky_painters';

const birthMoment = LocalDateTime.parse('2000-03-20 15:36');
const owner = { gender: '男', latitude: 30, longitude: 120 };
const chartOf = (changes: Partial<QizhengSettings> = {}) => {
  const settings = { ...DEFAULT_QIZHENG_SETTINGS, ...changes };
  return computeQizhengChart({
    ...owner,
    birthMoment,
    secondMoment: birthMoment,
    useTrueSolarTime: false,
    settings,
  });
};
const skyOf = (changes?: Partial<QizhengSettings>) => skyChartOf(chartOf(changes), owner.latitude);

test('computes the sky at the March equinox', () => {
  const { bodies, terms, asterisms, horizon } = skyOf();
  expect([bodies.length, terms.length, asterisms.length, horizon.length]).toEqual([11, 24, 315, 0]);
  expect(terms[0]).toEqual({ name: '春分', ascension: 0, declination: 0 });
  expect(terms[6].name).toBe('夏至');
  expect(terms[6].declination).toBeCloseTo(23.44, 1);
  const [sun] = bodies;
  expect(Math.cos((sun.ascension * Math.PI) / 180)).toBeCloseTo(1, 5);
  expect(sun.declination).toBeCloseTo(0, 1);
});

test('crosses the equator 60 degrees high in the south with the horizon grid of latitude 30', () => {
  const { horizon } = skyOf({ skyChartStyle: '地平网格（仿简平仪）' });
  expect(horizon).toHaveLength(15);
  const south = horizon.flatMap(({ labels }) => labels).find(({ name }) => name === '60 南')!;
  expect(south.declination).toBeCloseTo(0, 6);
});

test('inverts every y coordinate of a mirrored sky', () => {
  const drawn = (mirror: boolean) => {
    const skyChartToggles = { ...DEFAULT_QIZHENG_SETTINGS.skyChartToggles, 3: mirror };
    const pen = drawWheel(
      {
        chart: chartOf({ theme: '星官政余', skyChartToggles }),
        owner,
        showsSecondMoment: false,
        dark: false,
      },
      painters,
    );
    return pen.layers.flatMap(({ balls, dots }) => [...balls, ...dots.map(({ center }) => center)]);
  };
  const plain = drawn(false);
  const mirrored = drawn(true);
  expect(mirrored.length).toBeGreaterThan(1000);
  for (const [i, { x, y }] of mirrored.entries()) {
    expect(x).toBeCloseTo(plain[i].x, 6);
    expect(y).toBeCloseTo(-plain[i].y, 6);
  }
});

test('swaps the names of the nodes with 计南罗北', () => {
  const places = (luojiReversed: boolean) =>
    Object.fromEntries(skyOf({ luojiReversed }).bodies.map(({ name, ...place }) => [name, place]));
  const plain = places(false);
  const exchanged = places(true);
  expect(exchanged).toEqual({ ...plain, 计: plain.罗, 罗: plain.计 });
});

test.each(['黄道星距', '赤道星距'] as const)(
  'turns the horizon grid by the sidereal time with %s',
  (coordinateSystem) => {
    const chart = chartOf({ skyChartStyle: '地平网格（仿简平仪）', coordinateSystem });
    const skyChartToggles = { ...chart.settings.skyChartToggles, 3: false };
    const { turn } = skyChartOf(
      { ...chart, settings: { ...chart.settings, skyChartToggles } },
      owner.latitude,
    );
    // At the equinox, 07:36 in universal time, a sidereal clock in Greenwich shows 19:29, and one
    // at 120° east 03:29.
    expect(mod(turn + 90, 360)).toBeCloseTo(52.3, 0);
  },
);
