import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { mod } from '../../../calendar_core/core/numbers';
import { computeQizhengChart } from '../engine/compute';
import { DEFAULT_QIZHENG_SETTINGS } from '../engine/settings';
import { MANSIONS } from '../engine/tables';
import { WheelFrame } from './frame';
import { spreadLabels } from './spread_labels';

test.each([
  [[10, 13], 7, [8, 15]],
  [[359, 1], 12, [354, 6]],
  [[0, 1, 2], 8, [-7, 1, 9]],
  [[100, 20, 101], 2, [99.5, 20, 101.5]],
])('labels at %j keep a gap of %d', (angles, gap, spread) => {
  expect(spreadLabels(angles, gap).map((angle) => mod(angle, 360))).toEqual(spread.map((angle) => mod(angle, 360)));
});

test('a full ring of labels never comes nearer than its gap', () => {
  const places = spreadLabels(
    Array.from({ length: 18 }, (_, i) => (i * i * 7) % 40),
    12,
  ).sort((a, b) => a - b);
  const gaps = places.map((place, i) => mod(place - (places[i - 1] ?? places[17] - 360), 360));
  expect(Math.min(...gaps)).toBeGreaterThan(12 - 1e-9);
});

const chartOf = (chartSystem: number, layoutDirection = 0) => {
  const settings = { ...DEFAULT_QIZHENG_SETTINGS, chartSystem, layoutDirection };
  const birthMoment = LocalDateTime.parse('1990-05-20 12:00');
  const place = { gender: '男', useTrueSolarTime: false, latitude: 39.9, longitude: 116.4 };
  const { map, model } = computeQizhengChart({ ...place, settings, birthMoment, secondMoment: birthMoment });
  return { map, frame: new WheelFrame(model) };
};

test.each([0, 2, 3, 4, 5, 7])(
  'in chart system %d every body is drawn in the mansion and palace that the table names',
  (system) => {
    const { map, frame } = chartOf(system);
    for (const [i, [mansion, , palace]] of map.gong.entries()) {
      const angle = frame.body(Number(map.xingdu[i]));
      const drawn = frame.mansions.find(({ from, width }) => mod(angle - from, 360) < width)!;
      expect([drawn.name, '子丑寅卯辰巳午未申酉戌亥'[frame.branchAt(angle)]]).toEqual([mansion, palace]);
    }
    expect(frame.mansions.map(({ name }) => name)).toEqual(MANSIONS);
  },
);

test('with 子午上下 子 stands below, 午 above, 卯 left and 酉 right', () => {
  const { frame } = chartOf(5, 1);
  expect([90, 270, 180, 0].map((angle) => frame.branchAt(angle))).toEqual([0, 6, 3, 9]);
});

test('the limits run from the border of 命宫, and an angle leads back to its age', () => {
  const { map, frame } = chartOf(5);
  expect(frame.branchAt(frame.ageAngle(0.01))).toBe(map.mingdu.mgs);
  for (const age of [0.5, 20, 47.25, 80]) expect(frame.ageAt(frame.ageAngle(age))).toBeCloseTo(age);
});
