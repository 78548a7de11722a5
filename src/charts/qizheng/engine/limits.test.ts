import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { computeChartLimits } from './limits';
import { DEFAULT_QIZHENG_SETTINGS, type QizhengSettings } from './settings';
import { branchIndex } from './tables';

/** Unequal palaces, and mansions that begin 6.5° after them. */
const SYSTEM = {
  palaceWidths: [31, 29, 30, 30, 32, 28, 30, 30, 33, 27, 30, 30],
  mansionWidths: [...new Array(24).fill(12), ...new Array(4).fill(18)],
  mansionShift: 6.5,
};

/** A solar date, its lunar date, and the branches of its year and month. */
type Moment = [solar: string, year: number, month: number, day: number, branches: string, leapPrefix?: string];

function limitsOf(palace: string, palaceDegree: number, settings: object, sun: number, birth: Moment, second: Moment) {
  const momentOf = ([solar, year, month, day, branches, leapPrefix = '']: Moment) => {
    const [yearPillar, monthPillar] = [...branches].map((branch) => ({ branch: { index: branchIndex(branch) } }));
    const lunar = { year, month, day, leapPrefix };
    return { moment: LocalDateTime.parse(`${solar} 08:30`), lunar, pillars: { yearPillar, monthPillar } } as never;
  };
  const facts = { settings: { ...DEFAULT_QIZHENG_SETTINGS, ...settings }, system: SYSTEM, bodyDegrees: [sun] };
  return computeChartLimits(facts as never, { palace, palaceDegree } as never, momentOf(birth), momentOf(second));
}

const BIRTH: Moment = ['1990-05-20', 1990, 4, 26, '午巳'];
const LATE_2000: Moment = ['2000-12-01', 2000, 11, 6, '辰亥'];
const LEAP_MONTHS: [Moment, Moment] = [
  ['1990-06-30', 1990, 5, 8, '午午', '闰'],
  ['2009-06-25', 2009, 5, 3, '丑午', '闰'],
];
const RENDUN: Partial<QizhengSettings> = { theme: '壬遁七政' };

/** Computed by a separate script. */
test.each([
  [
    'of a grown person',
    () => limitsOf('申', 15.08, {}, 58, BIRTH, ['2025-03-01', 2025, 2, 2, '巳寅']),
    { childLimit: 14.345, nominalAge: 36, birthYearFraction: 0.32, age: 34.781 },
    { minorLimit: '戌', tableLimit: '寅', monthLimit: '丑' },
    { limitDegree: 89.33, limitPalace: 0, limitPalaceDegree: 30.31, covered: 89.31, remaining: 0.69 },
    ['壁', '7.2'],
  ],
  [
    'in 壬遁七政 within the first limit, by solar years',
    () => limitsOf('申', 15.08, { ...RENDUN, childLimitMode: '十年童限', ageMode: '公历周岁' }, 58, BIRTH, LATE_2000),
    { childLimit: 15.027, nominalAge: 11, birthYearFraction: 0.32, age: 10.531 },
    { minorLimit: '巳', tableLimit: '辰', monthLimit: '亥' },
    { limitDegree: 25.49, limitPalace: 2, limitPalaceDegree: 25.49, covered: 10.57, remaining: 64.51 },
    ['毕', '11.0'],
  ],
  [
    'in the leap month of an autumn birth',
    () => limitsOf('亥', 4.5, { childLimitMode: '九<秋分>十' }, 200, ...LEAP_MONTHS),
    { childLimit: 11.852, nominalAge: 20, birthYearFraction: 0.351, age: 18.986 },
    { minorLimit: '辰', tableLimit: '申', monthLimit: '辰' },
    { limitDegree: 52.46, limitPalace: 10, limitPalaceDegree: 22.46, covered: 52.46, remaining: -52.46 },
    ['虚', '8.0'],
  ],
  [
    'in 壬遁七政 from 亥, in old age',
    () => limitsOf('亥', 4.5, RENDUN, 58, BIRTH, ['2080-01-01', 2079, 12, 10, '亥子']),
    { childLimit: 10.818, nominalAge: 90, birthYearFraction: 0.32, age: 89.615 },
    { minorLimit: '戌', tableLimit: '寅', monthLimit: '卯' },
    { limitDegree: 321.69, limitPalace: 1, limitPalaceDegree: 20.96, covered: 295.46, remaining: 39.04 },
    ['胃', '9.5'],
  ],
])('computes the limits %s', (_, compute, ages, branches, point, limitMansion) => {
  const limits = compute();
  const numbers = Object.entries({ ...ages, ...point }).map(([name, value]) => [name, expect.closeTo(value, 2)]);
  expect(limits).toMatchObject({ ...Object.fromEntries(numbers), ...branches, limitMansion });
  expect(limits.starts.at(-1)).toBeCloseTo(limits.starts[0] + ages.childLimit + 80.5, 2);
});

test.each([
  ['小限生日交脱', ['2000-05-27', 2000, 4, 25, '辰巳'], '亥'], // the day before the lunar birthday
  ['小限生日交脱', ['2000-05-28', 2000, 4, 26, '辰巳'], '戌'],
  ['小限生日交脱', ['2004-04-01', 2004, 2, 12, '申卯', '闰'], '未'], // a leap month before the birthday
  ['小限立春交脱', ['2000-02-03', 1999, 12, 28, '卯丑'], '亥'],
  ['小限立春交脱', ['2000-02-05', 2000, 1, 1, '辰寅'], '戌'],
] as [string, Moment, string][])('moves 小限 back by a palace a year: %s', (minorLimitChange, second, branch) => {
  expect(limitsOf('申', 15.08, { minorLimitChange }, 58, BIRTH, second).minorLimit).toBe(branch);
});

test('moves the limit of the age table through a century', () => {
  const limits = Array.from({ length: 100 }, (_, i) => {
    const second: Moment = [`${1990 + i}-06-01`, 1990 + i, 5, 1, '子子'];
    return limitsOf('申', 15.08, {}, 58, BIRTH, second).tableLimit;
  });
  expect(limits.join('')).toBe(
    '申申寅寅辰子申申寅寅辰子申申寅酉酉卯卯巳丑酉酉卯卯戌戌辰辰寅午戌戌辰辰寅亥亥巳巳未卯亥亥巳巳未卯亥亥巳' +
      '子子午午辰申子子丑丑未未巳酉丑寅寅申申戌午寅寅申申戌卯卯酉酉未辰辰戌戌巳巳亥亥丑午午子子戌未未丑丑',
  );
});
