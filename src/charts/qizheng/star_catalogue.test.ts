import { expect, test } from 'vitest';
import { asterismsAt, StarCatalogue } from './star_catalogue';

const stars = [...StarCatalogue.values()].flatMap(({ key, entries }) =>
  entries.filter(({ mag }) => mag !== undefined).map((entry) => ({ group: key, ...entry })),
);

test('contains the complete catalogue', () => {
  expect(StarCatalogue.size).toBe(315);
  expect([...StarCatalogue.values()].reduce((sum, { entries }) => sum + entries.length, 0)).toBe(
    1778,
  );
  expect(stars).toHaveLength(1385);
  expect(new Set(stars.map(({ key }) => key)).size).toBe(1384);
  expect(stars.filter(({ key }) => key === 'HIP8016').map(({ group }) => group)).toEqual([
    'huagai',
    'gang',
  ]);
});

test('matches the positions of the Hipparcos catalogue', () => {
  const star = (key: string) => stars.find((entry) => entry.key === key)!;
  expect(star('HIP65474')).toMatchObject({ text: '角宿一', mag: 0.98, pmRa: -42 });
  expect(star('HIP65474').ra).toBeCloseTo(201.29825, 3);
  expect(star('HIP54061').dec).toBeCloseTo(61.75103, 3);
});

test('computes the sky of J2000 and of a later date', () => {
  const shown = { showAsterisms: true, showMansions: true };
  const fromPole = (julianDay: number, group: string, star: string) => {
    const found = asterismsAt(julianDay, shown).find((item) => item.group.key === group)!;
    return 90 - found.places.find(({ entry }) => entry.key === star)!.place.declination;
  };
  expect(fromPole(2451545, 'gouchen', 'HIP11767')).toBeCloseTo(0.74, 1);
  expect(fromPole(2451545, 'beidou', 'HIP54061')).toBeCloseTo(28.25, 1);
  // 勾陈一 is closest to the pole around 2100, at 27 arcminutes.
  expect(fromPole(2488070, 'gouchen', 'HIP11767')).toBeCloseTo(27.6 / 60, 2);
  const polaris = asterismsAt(2469807.5, shown).flatMap(({ places }) =>
    places.filter(({ entry }) => entry.key === 'HIP11767'),
  );
  expect(polaris[0].place.ascension).toBeCloseTo(57, 1); // 3 h 48 min in 2050
  expect(asterismsAt(2451545, { showAsterisms: false, showMansions: true })).toHaveLength(28);
});
