import { describe, expect, test } from 'vitest';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { FourPillars } from '../calendar_core/core/pillars';
import { trueSolarTime } from '../calendar_core/solar_calc/true_solar_time';
import { type CalendarMode, DateTimePickerPanelState as Picker } from './picker_state';
import { findSolarTimesForPillars } from './pillar_times';
import { readTypedMoment } from './typed_entry';
import { WheelMotion } from './wheel_motion';

const at = (text: string) => LocalDateTime.parse(text);
const open = (text: string, mode?: CalendarMode) => new Picker(at(text), mode);

test.each(['0001-01-05 10:00', '0050-03-01 00:00', '1582-10-15 12:00', '1986-05-04 02:37:11', '2025-07-28 23:30'])(
  'a picker opened on %s and confirmed gives back exactly that, in every calendar',
  (text) => {
    for (const mode of ['solar', 'lunar', 'ganZhi'] as const) {
      expect(open(text, mode).moment?.secondText).toBe(at(text).secondText);
      const changed = open(text);
      for (let i = 0; i < 3; i++) changed.cycleMode();
      expect(changed.moment?.secondText).toBe(at(text).secondText);
    }
  },
);

test('a time taken from the sun keeps its instant in every calendar, until another time is entered', () => {
  const picker = open('2000-01-01 00:00');
  const sun = trueSolarTime(at('2025-06-21 11:30'), 87.6);
  picker.applyTrueSolarTime(sun);
  for (const _ of ['solar', 'lunar', 'ganZhi']) {
    expect(picker.moment).toEqual(sun);
    expect(new Picker(picker.moment!, picker.mode).moment).toEqual(sun);
    picker.cycleMode();
  }
  picker.chooseTime({ minute: 0 });
  expect(picker.moment).toEqual(at('2025-06-21 09:00').plusSeconds(sun.second));
});

test.each<[string, CalendarMode, (picker: Picker) => void, string]>([
  ['2024-02-29 10:30', 'solar', (picker) => picker.chooseSolar({ year: 2023 }), '2023-02-28 10:30'],
  ['2025-03-31 10:30', 'solar', (picker) => picker.chooseSolar({ month: 4 }), '2025-04-30 10:30'],
  ['1582-09-10 00:00', 'solar', (picker) => picker.chooseSolar({ month: 10 }), '1582-10-04 00:00'],
  ['2025-01-01 00:00', 'solar', (picker) => picker.chooseSolar({ year: 10001 }), '9999-01-01 00:00'],
  // the leap sixth month of 2025 begins on 25 July; 2024 has none
  ['2025-06-25 08:00', 'lunar', (picker) => picker.chooseLunar({ month: -6 }), '2025-07-25 08:00'],
  ['2025-07-25 08:00', 'lunar', (picker) => picker.chooseLunar({ year: 2024 }), '2024-02-10 08:00'],
  // the seventh month has 30 days in 2025, the eighth 29
  ['2025-09-21 08:00', 'lunar', (picker) => picker.chooseLunar({ month: 8 }), '2025-10-20 08:00'],
])('%s in the %s calendar changes to a day that exists', (from, mode, change, expected) => {
  const picker = open(from, mode);
  change(picker);
  expect(picker.moment?.minuteText).toBe(expected);
});

test('October 1582 offers the 15th right after the 4th', () => {
  const { solarDays } = open('1582-10-04 00:00');
  expect(solarDays[solarDays.indexOf(4) + 1]).toBe(15);
});

describe('four pillars', () => {
  test('a stem keeps its branch when they make a pair, else takes the first that fits', () => {
    const picker = open('1984-02-05 08:00', 'ganZhi'); // 甲子
    const yearAfter = (stem: number) => {
      picker.chooseStem(0, stem);
      return picker.pillars[0].name;
    };
    expect([yearAfter(2), yearAfter(1), yearAfter(0)]).toEqual(['丙子', '乙丑', '甲子']);
  });

  test('pillars that fit no moment leave nothing to confirm, until they fit again', () => {
    const picker = open('1984-02-05 08:00', 'ganZhi');
    picker.chooseStem(1, 0); // 甲寅 is no month of a 甲子 year
    expect(picker.moment).toBeUndefined();
    picker.chooseStem(1, 2);
    expect(picker.moment?.minuteText).toBe('1984-02-05 08:00');
  });

  // on an ordinary day, around 立春 2024 (4 February 16:27) and 30 days after a term
  test.each(['2024-02-10 08:00', '2024-02-04 16:10', '2024-02-04 16:40', '2025-05-04 00:30', '2025-05-04 23:30'])(
    'the moments found for the pillars of %s have them, and that day is among them',
    (text) => {
      for (const rule of ['next day', 'same day'] as const) {
        const pillars = FourPillars.of(at(text), rule);
        const times = findSolarTimesForPillars(pillars, rule);
        expect(new Set(times.map((time) => FourPillars.of(time, rule).text))).toEqual(new Set([pillars.text]));
        expect(times.some((time) => Math.abs(time.secondsSince(at(text))) < 7200)).toBe(true);
      }
    },
  );
});

test.each([
  ['2025-04-10 12:30', 'solar', { year: 2025, month: 4, day: 10, hour: 12, minute: 30 }],
  ['2025-4-1 8:05', 'solar', { year: 2025, month: 4, day: 1, hour: 8, minute: 5 }],
  ['2025年4月10日', 'solar', { year: 2025, month: 4, day: 10 }],
  ['２０２５０４１０', 'solar', { year: 2025, month: 4, day: 10 }],
  ['20250410 1230', 'solar', { year: 2025, month: 4, day: 10, hour: 12, minute: 30 }],
  ['25-4-10', 'solar', '格式：年月日(时分秒)，如 20250410 或 202504101230'],
  ['202504101', 'solar', { year: 2025, month: 4, day: 10 }],
  ['20250230', 'lunar', '农历2025年二月没有三十'],
  ['20250230', 'solar', '2025年2月没有30日'],
  ['15821010', 'solar', '1582年10月没有10日'],
  ['99991229', 'lunar', '日期格式错误'],
  ['00000101', 'solar', '日期格式错误'],
  ['20251301', 'solar', '日期格式错误'],
  ['2025041025', 'solar', '小时范围 0-23'],
  ['202504101261', 'solar', '分钟范围 0-59'],
  ['2025041', 'solar', '格式：年月日(时分秒)，如 20250410 或 202504101230'],
] as const)('typed %s in the %s calendar', (text, calendar, expected) => {
  expect(readTypedMoment(text, calendar)).toEqual(expected);
});

test('a typed date keeps the parts of the time that were not typed', () => {
  const picker = open('2000-01-01 10:20:30');
  picker.applyTyped({ year: 2025, month: 4, day: 10, hour: 12 });
  expect(picker.moment?.secondText).toBe('2025-04-10 12:20:30');
});

test.each([
  ['slowly', 150, 50],
  ['upwards', -1000, 64],
  ['downwards', 1000, 36],
  ['beyond the end', -9000, 99],
])('a wheel let go %s comes to rest on a row', (_, speed, expected) => {
  const wheel = new WheelMotion(50, 100, 36);
  wheel.grab(0);
  wheel.release(speed, 0);
  wheel.advance(5000);
  expect([wheel.position, wheel.moving]).toEqual([expected, false]);
});
