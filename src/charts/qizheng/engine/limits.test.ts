import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { chartLunarDate, chartPillars } from '../../../calendar_core/ephemeris/term_info';
import { computeChartLimits } from './limits';
import { DEFAULT_QIZHENG_SETTINGS, type SettingChanges } from './settings';

/**
 * 戌 has 30 degrees, 酉 20, 申 40 and the others 30. The mansions begin 8 degrees before them: 24
 * of 12 degrees, and 4 of 18.
 */
const SYSTEM = {
  palaceWidths: [30, 20, 40, ...new Array<number>(9).fill(30)],
  mansionWidths: [...new Array<number>(24).fill(12), ...new Array<number>(4).fill(18)],
  mansionShift: 8,
};

function datedMoment(date: string) {
  const moment = LocalDateTime.parse(`${date} 08:30`);
  const pillars = chartPillars(moment, { splitZiHour: false, qiMethod: 0 });
  return { moment, lunar: chartLunarDate(moment), pillars };
}

function limitsOf(
  life: string,
  settings: SettingChanges,
  sun: number,
  birth: string,
  second: string,
) {
  const birthMoment = datedMoment(birth);
  const secondMoment = datedMoment(second);
  const facts = {
    settings: { ...DEFAULT_QIZHENG_SETTINGS, ...settings },
    system: SYSTEM,
    bodyDegrees: [sun],
  };
  const lifePalace = { palace: life[0], palaceDegree: Number(life.slice(1)) };
  return computeChartLimits(facts as never, lifePalace as never, birthMoment, secondMoment);
}

const NEW_YEAR = '2000-02-05'; // by the lunar calendar
const BY_SOLAR_YEARS: SettingChanges = {
  theme: '壬遁七政',
  childLimitMode: '十年童限',
  ageMode: '公历周岁',
};

test.each([
  [
    // 9 years and half of 10, as life is in the middle of its palace. Then, 4.25 of 10 years are
    // over.
    'of a grown person',
    limitsOf('申20', {}, 58, NEW_YEAR, '2018-05-05'),
    { childLimit: 14, nominalAge: 19, birthYearFraction: 0, age: 18.25 },
    {
      limitDegree: 30 + 12.75,
      limitPalace: 1,
      limitPalaceDegree: 8.5,
      covered: 40 + 8.5,
      remaining: 90 - 48.5,
    },
    '昴1.5 寅子',
  ],
  [
    // The last 10 degrees of the first palace are omitted. Half of the other 30 is over.
    'in 壬遁七政 within the first limit, by solar years',
    limitsOf('申20', BY_SOLAR_YEARS, 58, NEW_YEAR, '2007-08-05'),
    { childLimit: 15, nominalAge: 8, birthYearFraction: 0, age: 7.5 },
    {
      limitDegree: 10 + 10,
      limitPalace: 2,
      limitPalaceDegree: 10 + 15,
      covered: 15,
      remaining: 80 - 15,
    },
    '觜1.0 申卯',
  ],
  [
    'of an autumn birth on 闰八月二十',
    limitsOf('亥6', { childLimitMode: '九<秋分>十' }, 200, '1995-10-14', '2012-10-14'),
    {
      childLimit: 12 + 7 / 12 + 19 / 365.2422,
      nominalAge: 18,
      birthYearFraction: 7 / 12 + 19 / 386,
      age: 17,
    },
    {
      limitDegree: 30 + 15,
      limitPalace: 10,
      limitPalaceDegree: 15,
      covered: 30 + 15,
      remaining: -45,
    },
    '虚17.0 午午',
  ],
  [
    // 11, 10, 11, 15 and 8 years are over, and half of the next 7. Only 6 degrees of the first
    // palace count.
    'in 壬遁七政 from 亥, in old age',
    limitsOf('亥6', { theme: '壬遁七政' }, 58, NEW_YEAR, '2058-08-05'),
    { childLimit: 11, nominalAge: 59, birthYearFraction: 0, age: 58.5 },
    {
      limitDegree: 150 + 15,
      limitPalace: 6,
      limitPalaceDegree: 15,
      covered: 6 + 120 + 15,
      remaining: 336 - 141,
    },
    '亢11.0 巳子',
  ],
])('computes the limits %s', (_, limits, ages, point, texts) => {
  const numbers = Object.entries({ ...ages, ...point }).map(([name, value]) => [
    name,
    expect.closeTo(value, 5),
  ]);
  expect(limits).toMatchObject(Object.fromEntries(numbers));
  expect(`${limits.limitMansion.join('')} ${limits.minorLimit}${limits.monthLimit}`).toBe(texts);
});

test('begins each limit after the traditional number of years', () => {
  const startsOf = (settings: SettingChanges) =>
    limitsOf('申20', settings, 58, NEW_YEAR, NEW_YEAR).starts;
  expect(startsOf({})).toEqual([
    2000, 2014, 2024, 2035, 2050, 2058, 2065, 2076, 2080.5, 2085, 2089.5, 2094.5,
  ]);
  expect(startsOf(BY_SOLAR_YEARS)[0]).toBeCloseTo(2000 + 1 / 12 + 5 / 365.2422, 5);
});

test.each<[SettingChanges['minorLimitChange'], string, string]>([
  ['小限生日交脱', '2000-05-28', '亥'], // the day before the lunar birthday, 四月廿六
  ['小限生日交脱', '2000-05-29', '戌'],
  ['小限生日交脱', '2001-05-25', '酉'], // in a second 四月
  ['小限生日交脱', '2004-04-01', '未'], // a leap month before the birthday
  ['小限立春交脱', '2000-02-03', '亥'],
  ['小限立春交脱', '2000-02-05', '戌'],
])(
  'moves 小限 back by a palace a year: with %s, it is on %s in %s',
  (minorLimitChange, second, branch) => {
    expect(limitsOf('申15', { minorLimitChange }, 58, '1990-05-20', second).minorLimit).toBe(
      branch,
    );
  },
);

test('moves the limit of the age table through a century', () => {
  const limits = Array.from({ length: 100 }, (_, i) => {
    return limitsOf('申15', {}, 58, '1990-05-20', `${1990 + i}-06-01`).tableLimit;
  });
  expect(limits.join('')).toBe(
    '申申寅寅辰子申申寅寅辰子申申寅酉酉卯卯巳丑酉酉卯卯戌戌辰辰寅午戌戌辰辰寅亥亥巳巳未卯亥亥巳巳未卯亥亥巳' +
      '子子午午辰申子子丑丑未未巳酉丑寅寅申申戌午寅寅申申戌卯卯酉酉未辰辰戌戌巳巳亥亥丑午午子子戌未未丑丑',
  );
});
