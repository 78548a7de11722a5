import { expect, test } from 'vitest';
import { DEFAULT_QIZHENG_SETTINGS, type SettingChanges } from './settings';
import { BODIES } from './tables';
import { computeTopStars } from './top_stars';

/**
 * Returns the top stars at birth, of the second moment, which has the bodies in reverse order, and
 * by the heaven plate. The first bodies are in these places, the others in 亥0. The limit has
 * covered 12 of 30 degrees.
 */
function topStarsOf(places: string, settings: SettingChanges = {}) {
  const listed = places
    .split(' ')
    .map((place) => ({ palace: place[0], palaceDegree: Number(place.slice(1)) }));
  const bodies = BODIES.map((_, i) => listed[i] ?? { palace: '亥', palaceDegree: 0 });
  const { birth, second, heavenPlate } = computeTopStars({
    settings: { ...DEFAULT_QIZHENG_SETTINGS, ...settings },
    hours: 8.5,
    system: { palaceWidths: [30, 40, 20, ...new Array<number>(9).fill(30)] },
    bodies,
    secondBodies: bodies.toReversed(),
    limits: { limitPalace: 0, limitPalaceDegree: 12 },
  } as unknown as Parameters<typeof computeTopStars>[0]);
  return [birth, second, heavenPlate].map((indexes) =>
    indexes?.map((index) => BODIES[index]).join(''),
  );
}

test('finds the bodies that have covered what the limit has left, within 1.5 degrees', () => {
  const [birth, second] = topStarsOf('子18 丑19.6 酉24 酉27 申13.4 寅16.6');
  expect([birth, second]).toEqual(['日水火木', '木土罗炁']);
});

test('lets the limit follow the heaven plate only if that turns by the minutes', () => {
  // By 8:30 it has turned by 142.5 degrees and the 18 of the sun, so the limit has covered 1.5 of
  // 30.
  const heavenPlateOf = (settings: SettingChanges) =>
    topStarsOf('子18 丑28.5', { theme: '壬遁七政', ...settings })[2];
  expect(heavenPlateOf({ heavenPlateRotation: '天盘时分转动' })).toBe('月');
  expect(heavenPlateOf({ heavenPlateRotation: '天盘时辰转动' })).toBe('日');
  expect(heavenPlateOf({ theme: '七政四余' })).toBeUndefined();
});
