import { expect, test } from 'vitest';
import { LocalDateTime } from '../core/local_date_time';
import { toDegrees, toRadians } from '../core/numbers';
import { yearCorrectionDays } from './chart_delta_t';
import {
  meanObliquity,
  nutationLong,
  type SphericalPosition,
  sphericalToRectangular,
} from './coordinates';
import { Ephemeris, EphemerisMoment } from './ephemeris';
import { apparentStarPositions, type MansionStar } from './mansion_stars';
import { ascendantMidheavenOf, bodyPlaceAt, MOON, SUN, toBodyPlace } from './places';
import { planetApparent, planetHeliocentric, plutoSeries } from './planets';
import { moonApparent, sunApparent } from './sun_moon_places';

const MERCURY = 1;
const VENUS = 2;
const MARS = 3;
const JUPITER = 4;
const SATURN = 5;
const flags = { trueNodes: 1, trueApogee: 0 };

/** Converts terrestrial or universal time to days since J2000.0. */
const days = (text: string) => LocalDateTime.parse(text).julianDay - 2451545;
const ttOfUt = (text: string) => days(text) + yearCorrectionDays(days(text));
const arcseconds = (a: SphericalPosition, b: SphericalPosition) => {
  const p = sphericalToRectangular({ ...a, distance: 1 });
  const q = sphericalToRectangular({ ...b, distance: 1 });
  return toDegrees(2 * Math.asin(Math.hypot(p.x - q.x, p.y - q.y, p.z - q.z) / 2)) * 3600;
};

// Meeus, Astronomical Algorithms: examples 25.b, 47.a, 33.a, 15.a and 13.b.
test.each([
  ['the Sun', SUN, '1992-10-13 00:00', 1, 199.906061, 0.0002],
  ['the Moon', MOON, '1992-04-12 00:00', 1, 133.167265, -3.229126],
  ['Venus', VENUS, '1992-12-20 00:00', 0, 316.172725, -18.888011],
  ['Venus', VENUS, '1988-03-20 00:00', 0, 41.73129, 18.44092],
])('computes the published position of %s (%i, %s)', (_, body, time, flag, longitude, latitude) => {
  const apparent = { [SUN]: sunApparent, [MOON]: moonApparent }[body];
  const place = apparent ? apparent(flag, days(time)) : planetApparent(body, flag, days(time));
  expect(toDegrees(place.longitude)).toBeCloseTo(longitude, 3);
  expect(toDegrees(place.latitude)).toBeCloseTo(latitude, 3);
});

// Published least distances from the center of the Sun during transits, with their universal times.
test.each([
  [VENUS, '1874-12-09 04:07', 829.9],
  [VENUS, '1882-12-06 17:06', 637.3],
  [VENUS, '2004-06-08 08:20', 626.9],
  [VENUS, '2012-06-06 01:30', 554.4],
  [VENUS, '2117-12-11 02:48', 723.6],
  [VENUS, '2125-12-08 16:01', 736.4],
  [MERCURY, '1999-11-15 21:41', 963],
  [MERCURY, '2003-05-07 07:52', 708.3],
  [MERCURY, '2016-05-09 14:57', 318.5],
  [MERCURY, '2019-11-11 15:20', 75.9],
])('planet %i crosses the Sun at %s at its published distance', (planet, time, distance) => {
  const tt = ttOfUt(time);
  expect(
    Math.abs(arcseconds(planetApparent(planet, 1, tt), sunApparent(1, tt)) - distance),
  ).toBeLessThan(5);
});

test('puts Mars nearest to the Earth in 2003 and Jupiter next to Saturn in 2020', () => {
  expect(planetApparent(MARS, 1, ttOfUt('2003-08-27 09:51')).distance).toBeCloseTo(0.3727193, 5);
  const conjunction = ttOfUt('2020-12-21 18:20');
  const jupiter = planetApparent(JUPITER, 1, conjunction);
  const saturn = planetApparent(SATURN, 1, conjunction);
  expect(toDegrees(jupiter.longitude)).toBeCloseTo(300.48, 1);
  expect(Math.abs(jupiter.longitude - saturn.longitude)).toBeLessThan(toRadians(1 / 60));
  expect(arcseconds(jupiter, saturn) / 60).toBeCloseTo(6.1, 1);
});

// Approximate elements and their changes per century by the Jet Propulsion Laboratory, accurate to
// 50″ from 1800 to 2050.
test.each([
  [
    'Uranus',
    6,
    [19.18916464, 0.04725744, 0.77263783, 313.23810451, 170.9542763, 74.01692503],
    [-0.00196176, -0.00004397, -0.00242939, 428.48202785, 0.40805281, 0.04240589],
  ],
  [
    'Neptune',
    7,
    [30.06992276, 0.00859048, 1.77004347, -55.12002969, 44.96476227, 131.78422574],
    [0.00026291, 0.00005105, 0.00035372, 218.45945325, -0.32241464, -0.00508664],
  ],
])('%s follows its published orbit', (_, body, elements, changes) => {
  for (const t of [-2, -1, 0, 0.5]) {
    const [, e, , meanLongitude, perihelion] = elements.map(
      (element, i) => element + changes[i] * t,
    );
    const anomaly = toRadians(meanLongitude - perihelion);
    const center = 2 * e * Math.sin(anomaly) + 1.25 * e * e * Math.sin(2 * anomaly);
    const precession = 5028.8 * t + 1.1 * t * t;
    const expected = meanLongitude + toDegrees(center) + precession / 3600;
    const off = toDegrees(planetHeliocentric(body, t).longitude) - expected;
    expect(Math.abs(((off + 540) % 360) - 180)).toBeLessThan(0.03);
  }
});

// Example 37.a of the same book.
test('computes the published position of Pluto', () => {
  const { x, y, z } = plutoSeries(days('1992-10-13 00:00') / 36525);
  expect(toDegrees(Math.atan2(y, x)) + 360).toBeCloseTo(232.74071, 3);
  expect(toDegrees(Math.atan2(z, Math.hypot(x, y)))).toBeCloseTo(14.58782, 3);
  expect(Math.hypot(x, y, z)).toBeCloseTo(29.711111, 3);
});

// Example 23.a: θ Persei on 13.19 November 2028.
test('applies proper motion, light deflection, aberration and precession to a star', () => {
  const t = (2462088.69 - 2451545) / 36525;
  const star: MansionStar = {
    key: '',
    rightAscension: toRadians(41.0499417),
    declination: toRadians(49.2284667),
    rightAscensionMotion: toRadians((3.425 * 15) / 3600),
    declinationMotion: toRadians(-8.95 / 3600),
  };
  const [place] = apparentStarPositions([star], t, meanObliquity(t), nutationLong(t));
  expect(toDegrees(place.longitude)).toBeCloseTo(41.5599583, 3);
  expect(toDegrees(place.latitude)).toBeCloseTo(49.3520694, 3);
});

// Example 13.b: Venus on 10 April 1987 at 19:21 UT in Washington.
test('measures the azimuth from north through east', () => {
  const place = bodyPlaceAt(VENUS, flags, ttOfUt('1987-04-10 19:21'), 38.9213889, -77.0655556);
  expect(place.rightAscension).toBeCloseTo(347.3193375, 3);
  expect(place.azimuth).toBeCloseTo(248.0337, 2);
});

test('sees the Moon lower from the surface of the Earth than from its center, but in the same direction', () => {
  const tt = ttOfUt('2024-06-22 12:00');
  const moon = moonApparent(1, tt);
  for (const latitude of [20, 30, 50]) {
    const near = toBodyPlace(moon, tt, latitude, 116.4);
    const far = toBodyPlace({ ...moon, distance: 1e9 }, tt, latitude, 116.4);
    expect(near.azimuth).toBeCloseTo(far.azimuth, 1);
  }
});

// Example 12.a: the sidereal time in Greenwich.
test('the equator culminates at the published sidereal time, and rises 90° later', () => {
  const { ascendant, midheaven } = ascendantMidheavenOf(0, ttOfUt('1987-04-10 00:00'), 50, 0);
  expect(midheaven).toBeCloseTo(197.6922296, 3);
  expect(ascendant).toBeCloseTo(287.6922296, 3);
});

test('puts the ascendant on the eastern horizon at every hour and latitude of China', () => {
  for (const latitude of [4, 30, 48.9, 53.5]) {
    for (let tt = 8000; tt < 8001; tt += 1 / 96) {
      const { ascendant } = ascendantMidheavenOf(1, tt, latitude, 122);
      const place = toBodyPlace(
        { longitude: toRadians(ascendant), latitude: 0, distance: 100 },
        tt,
        latitude,
        122,
      );
      const north = Math.cos(toRadians(place.azimuth)) * Math.cos(toRadians(latitude));
      expect(north).toBeCloseTo(Math.sin(toRadians(place.declination)), 4);
      expect(place.azimuth).toBeGreaterThan(40);
      expect(place.azimuth).toBeLessThan(140);
    }
  }
});

const skyAt = (time: string, options = {}) =>
  new Ephemeris(
    { coordinateSystem: 1, chartSystem: 5, trueNodes: 0, trueApogee: 0, ziqiMode: 1, ...options },
    EphemerisMoment.of(LocalDateTime.parse(time), true, { latitude: 39.9, longitude: 116.4 }),
  );

/**
 * Published longitudes of the stars at which the mansions begin, from 壁 to 室, in the year 2000.
 */
const MANSION_STARS = [
  9.15, 22.37, 33.97, 46.93, 59.41, 68.46, 83.71, 84.68, 95.3, 125.73, 130.3, 147.28, 155.69,
  173.69, 190.73, 203.84, 214.49, 225.08, 242.94, 247.8, 256.15, 271.26, 280.18, 304.04, 311.72,
  323.4, 333.35, 353.48,
];

// Published longitudes of Uranus, Neptune and Pluto, and latitudes of ε Tauri, μ Geminorum and
// Spica.
test('knows the places of the outer planets and of the mansions in the year 2000', () => {
  const sky = skyAt('2000-01-01 20:00');
  const places = [314.8, 303.2, 251.4].map((longitude) => expect.closeTo(longitude, 0));
  expect(sky.bodyLongitudes.outer).toEqual(places);
  const { mansionStars } = sky.moment;
  expect(mansionStars.map(({ longitude }) => longitude)).toEqual(
    MANSION_STARS.map((one) => expect.closeTo(one, 1)),
  );
  expect([5, 8, 15].map((mansion) => mansionStars[mansion].latitude)).toEqual(
    [-2.57, -0.82, -2.05].map((one) => expect.closeTo(one, 1)),
  );
});

// Published to the minute.
test.each([
  ['2024-06-21 12:00', '2024-06-21 04:46', '2024-06-21 19:46'],
  ['1995-12-22 00:00', '1995-12-22 07:33', '1995-12-22 16:53'],
])('computes the published times of sunrise and sunset in Beijing (%s)', (time, ...expected) => {
  const { clock } = skyAt(time).moment.riseSetTimes;
  expected.forEach((text, i) => {
    expect(
      Math.abs(LocalDateTime.parse(clock[i]).secondsSince(LocalDateTime.parse(text))),
    ).toBeLessThanOrEqual(60);
  });
});

test('lets the full moon rise at about sunset of the same day', () => {
  const [, sunset, moonrise] = skyAt('2024-06-22 12:00').moment.riseSetTimes.clock.map((text) =>
    LocalDateTime.parse(text),
  );
  expect(Math.abs(moonrise.secondsSince(sunset))).toBeLessThan(3600);
});

test('moves 紫气 evenly on the equator, or projects it from the ecliptic', () => {
  const ziqi = (options = {}) => skyAt('2003-07-01 12:00', options).bodyLongitudes.main[10];
  expect(ziqi({ coordinateSystem: 0, ziqiMode: 0 })).toBe(ziqi());
  expect(ziqi({ coordinateSystem: 0, ziqiMode: 1 })).toBeCloseTo(231.98, 1); // from 234.34
});

test.each([
  ['2024-04-10 12:00', 'Mercury between its stations', 0, 5],
  ['2024-11-25 12:00', 'Mercury on the day of its station', 0, 2],
  ['2022-11-20 12:00', 'Mars before its opposition', 2, 5],
  ['2024-06-04 23:00', 'Venus behind the Sun', 1, 1],
])('%s: %s', (time, _, planet, code) => {
  const sky = skyAt(time);
  expect(sky.moment.fivePlanetTable(sky.bodyLongitudes).codes[planet]).toBe(code);
});

test('keeps the true nodes and apsides near the mean ones', () => {
  const longitudes = (options = {}) => skyAt('2024-04-09 02:21', options).bodyLongitudes;
  const mean = longitudes();
  const fitted = longitudes({ trueNodes: 1, trueApogee: 1 });
  expect(Math.abs(mean.main[8] - mean.main[7])).toBeCloseTo(180, 9);
  expect(Math.abs(mean.main[7] - fitted.main[7])).toBeLessThan(2);
  expect(Math.abs(mean.main[9] - fitted.main[9])).toBeLessThan(15);
});

test('gives the true apogee a latitude even if its month contains the same node twice', () => {
  const sky = skyAt('1938-02-07 23:58', { coordinateSystem: 0, trueApogee: 1 });
  expect(sky.remainderPlaces[2].latitude).toBeGreaterThan(-5.4);
  expect(sky.remainderPlaces[2].latitude).toBeLessThan(5.4);
});
