/*
 * Checks the date picker from the text or gesture that goes in to the moment that comes out. The
 * picker state holds one moment shown in three calendars, and its tests open it at a literal time,
 * change it by selections, typed text or a calendar switch, and compare `moment`. Parser tests
 * mostly go through `typed`, which applies the parsed entry to a picker at a fixed time, so the
 * result also shows which fields the text left alone. Wheel tests pass the time in as a number, so
 * nothing waits for frames. Fake timers and stubbed globals are undone by the last statement of
 * the test that sets them.
 */
import { describe, expect, test, vi } from 'vitest';
import { ToastService } from '../app/ui/toast';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { FourPillars } from '../calendar_core/core/pillars';
import { trueSolarTime } from '../calendar_core/core/true_solar_time';
import {
  FORMAT_MESSAGE,
  MISSING_YEAR_MESSAGE,
  parseDateTime,
  parseUpcomingDate,
} from './date_parser';
import { fetchCurrentTrueSolarTime } from './device_solar_time';
import { type CalendarMode, DateTimePickerPanelState as Picker } from './picker_state';
import { findSolarTimesForPillars } from './pillar_times';
import type { WheelController } from './wheel_controller';
import { WheelKeyboard } from './wheel_keys';
import { WheelMotion } from './wheel_motion';

const at = (text: string) => LocalDateTime.parse(text);
const open = (text: string, mode?: CalendarMode) => new Picker(at(text), mode);

// The dates sit at awkward places: 1582-10-15 is the first day after the ten that were skipped,
// China moved its clocks from 2:00 to 3:00 on 1986-05-04 so that 02:37 was never shown there, and
// 2025-07-28 23:30 lies in a leap lunar month and in the double hour that spans midnight.
test.each([
  '0001-01-05 10:00',
  '0050-03-01 00:00',
  '1582-10-15 12:00',
  '1986-05-04 02:37:11',
  '2025-07-28 23:30',
])('returns exactly %s when confirmed unchanged, in every calendar', (text) => {
  for (const mode of ['solar', 'lunar', 'ganZhi'] as const) {
    // Both sides are rendered with seconds because most of the texts have none, so comparing with
    // the raw text would fail.
    expect(open(text, mode).moment?.secondText).toBe(at(text).secondText);
    // Opening in a calendar and switching through calendars are separate paths. The first picker
    // starts in the mode, this one gets three switches, and neither may shift the moment through a
    // conversion.
    const changed = open(text);
    for (let i = 0; i < 3; i++) changed.cycleMode();
    expect(changed.moment?.secondText).toBe(at(text).secondText);
  }
});

test('true solar time keeps its instant in every calendar, and its offset while wheels are turned', () => {
  const picker = open('2000-01-01 00:00');
  // At 87.6° east, 32.4 degrees west of the 120° meridian of UTC+8, the sun is about 130 minutes
  // behind the clock (4 minutes per degree), so a result that confuses the two times is far off.
  const sun = trueSolarTime(at('2025-06-21 11:30'), 87.6);
  picker.applyTrueSolarTime(sun);
  // The array just provides three passes; the calendar in use comes from `cycleMode`. In each pass
  // the moment must survive as it is, and also when it is handed to a new picker, as when a
  // confirmed value is opened again.
  for (const _ of ['solar', 'lunar', 'ganZhi']) {
    expect(picker.moment).toEqual(sun);
    expect(new Picker(picker.moment!, picker.mode).moment).toEqual(sun);
    picker.cycleMode();
  }
  picker.selectTime({ minute: sun.minute + 1 });
  expect(picker.moment).toEqual(sun.plusMinutes(1));
  // Going back to clock time uses the clock time behind the solar one, not the digits on the
  // wheels. The minute turned above moved both, hence 11:30 becomes 11:31.
  picker.changeToClockTime();
  expect(picker.moment).toEqual(at('2025-06-21 11:31'));
  // Leaves a pending text and a running request behind, so that the arrival of the solar time can
  // be seen to clear both.
  picker.setTypedText('20250620');
  picker.setTrueSolarLoading(true);
  picker.applyTrueSolarTime(sun);
  // Confirming would apply the text.
  expect([picker.typedText, picker.trueSolarLoading]).toEqual(['', false]);
  // Entered values are clock times, even when the date is the one the solar time already had.
  picker.applyInput({ date: sun.date, hour: 8 });
  expect(picker.moment?.isSolarTime).toBe(false);
  // With four pillars the moment is picked from the times that match them, so an applied solar
  // time could be swapped for another time in the same double hour. It must come back exactly.
  picker.changeMode('ganZhi');
  picker.applyTrueSolarTime(sun);
  expect(picker.moment).toEqual(sun);
});

test('lists a true solar time once among the times with its pillars', () => {
  const sun = trueSolarTime(at('2025-06-21 13:00'), 87.6);
  const { possibleTimes } = new Picker(sun, 'ganZhi');
  // The same pillars recur in other years, so just those of 2025 are compared. A clock time found
  // for the same double hour must not be listed beside the solar time, hence exactly one entry.
  expect(possibleTimes.filter(({ year }) => year === 2025)).toEqual([sun]);
});

test('says that the true solar time is that of the last known position if the current one is unavailable', async () => {
  // Fails with code 3, a timeout, unless the request accepts an old position by setting
  // `maximumAge`. The first request therefore fails as `timeout`, the fallback succeeds, and the
  // warning gets 超时 rather than 失败.
  const getCurrentPosition: Geolocation['getCurrentPosition'] = (onFound, onError, options) =>
    options?.maximumAge
      ? onFound({ coords: { latitude: 43.8, longitude: 87.6 } } as GeolocationPosition)
      : onError?.({ code: 3 } as GeolocationPositionError);
  vi.stubGlobal('navigator', { geolocation: { getCurrentPosition } });
  const warningToast = vi.spyOn(ToastService, 'warning');
  const successToast = vi.spyOn(ToastService, 'success');
  const time = await fetchCurrentTrueSolarTime();
  // The function reads the clock itself, so the expected value is computed from the clock time
  // inside its result. A second reading here could fall in the next minute.
  expect(time?.minuteText).toBe(trueSolarTime(time!.clockTime, 87.6).minuteText);
  expect(warningToast).toHaveBeenCalledWith('获取当前位置超时，已使用上次已知位置');
  expect(successToast).not.toHaveBeenCalled(); // it would replace the warning
  vi.unstubAllGlobals();
});

// Each row has the error code, the options of the requests expected after the first, and the
// message. A denied permission (1) isn't followed by a request for the last known position; the
// other two are, and as that fails as well, the first error is thrown again and chooses the
// message.
test.each([
  [1, [], '位置权限被拒绝'],
  [2, [{ maximumAge: Number.POSITIVE_INFINITY }], '请开启位置服务'],
  [3, [{ maximumAge: Number.POSITIVE_INFINITY }], '获取位置失败: 等待超时，请稍后再试'],
])(
  'explains why there is no true solar time after error %i, unless the user has left',
  async (code, retries, message) => {
    const getCurrentPosition = vi.fn<Geolocation['getCurrentPosition']>((_, onError) =>
      onError?.({ code } as GeolocationPositionError),
    );
    vi.stubGlobal('navigator', { geolocation: { getCurrentPosition } });
    // Nothing here restores the spy, so it may still hold the messages of earlier rows, and the
    // comparison with exactly one message below would fail without clearing them.
    const error = vi.spyOn(ToastService, 'error').mockClear();
    expect(await fetchCurrentTrueSolarTime()).toBeUndefined();
    // The first call, for a fresh position, is dropped. The options are matched partially, but the
    // number of further calls must be equal, so an empty list proves that there was no retry.
    expect(getCurrentPosition.mock.calls.slice(1)).toMatchObject(
      retries.map((options) => [expect.anything(), expect.anything(), options]),
    );
    // A second run for a user who has left adds no message, so the single one below is from the
    // first run.
    await fetchCurrentTrueSolarTime(() => false);
    expect(error.mock.calls).toEqual([[message]]);
    vi.unstubAllGlobals();
  },
);

// A missing day becomes an earlier one that exists: 29 February 2023 becomes the 28th, and 10
// October 1582, inside the gap, becomes the 4th. A missing leap month is treated differently:
// 2024-02-10 is the first day of the first lunar month, not of the sixth. A negative month number
// stands for a leap month, and year 10001 is limited to 9999.
test.each<[string, CalendarMode, (picker: Picker) => void, string]>([
  ['2024-02-29 10:30', 'solar', (picker) => picker.selectSolar({ year: 2023 }), '2023-02-28 10:30'],
  ['2025-03-31 10:30', 'solar', (picker) => picker.selectSolar({ month: 4 }), '2025-04-30 10:30'],
  ['1582-09-10 00:00', 'solar', (picker) => picker.selectSolar({ month: 10 }), '1582-10-04 00:00'],
  [
    '2025-01-01 00:00',
    'solar',
    (picker) => picker.selectSolar({ year: 10001 }),
    '9999-01-01 00:00',
  ],
  // the leap sixth month of 2025 begins on 25 July; 2024 has none
  ['2025-06-25 08:00', 'lunar', (picker) => picker.selectLunar({ month: -6 }), '2025-07-25 08:00'],
  ['2025-07-25 08:00', 'lunar', (picker) => picker.selectLunar({ year: 2024 }), '2024-02-10 08:00'],
  // the seventh month has 30 days in 2025, the eighth 29
  ['2025-09-21 08:00', 'lunar', (picker) => picker.selectLunar({ month: 8 }), '2025-10-20 08:00'],
])('changes %s in the %s calendar to a day that exists', (from, mode, change, expected) => {
  const picker = open(from, mode);
  change(picker);
  expect(picker.moment?.minuteText).toBe(expected);
});

test('October 1582 offers the 15th right after the 4th', () => {
  const { solarDays } = open('1582-10-04 00:00');
  // Rows and day numbers part here: the 4th has index 3 and the 15th index 4, so a row has to be
  // looked up in the list instead of being computed from the day.
  expect(solarDays[solarDays.indexOf(4) + 1]).toBe(15);
});

describe('four pillars', () => {
  test('keeps the branch if it forms a pair with the new stem, else selects the first that does', () => {
    const picker = open('1984-02-05 08:00', 'ganZhi'); // 甲子
    // Takes the index of a stem, 0 for 甲, and changes the shared picker, so every call starts from
    // the branch that the one before left.
    const yearAfter = (stem: number) => {
      picker.selectStem(0, stem);
      return picker.pillars[0].name;
    };
    // Stems pair with branches of the same parity. 丙 (2) goes with 子 (0), which stays; 乙 (1)
    // doesn't, so the first odd branch 丑 is chosen; 甲 (0) doesn't go with 丑, which leads back to
    // 子.
    expect([yearAfter(2), yearAfter(1), yearAfter(0)]).toEqual(['丙子', '乙丑', '甲子']);
  });

  test('has no moment while no time matches the pillars', () => {
    const picker = open('1984-02-05 08:00', 'ganZhi');
    picker.selectStem(1, 0); // a 甲子 year has no 甲寅 month
    expect(picker.moment).toBeUndefined();
    // 丙寅 is the month that the picker started with. The pillars stay selected while nothing
    // matches, so putting back this one stem is enough to find the old time again.
    picker.selectStem(1, 2);
    expect(picker.moment?.minuteText).toBe('1984-02-05 08:00');
  });

  test('updates the pillars for a pasted date, and keeps their hour', () => {
    const picker = open('1984-02-05 08:00', 'ganZhi');
    // 08:00 lies in the 辰 hour, and one step leads to 巳, whose time is 10:00. The date applied
    // next has no hour, so the result shows 10:00 rather than 08:00 or 00:00.
    picker.selectPillar(3, picker.pillars[3].step(1));
    picker.applyInput({ date: at('1990-05-03 00:00').date });
    expect(picker.moment?.minuteText).toBe('1990-05-03 10:00');
  });

  test.each([
    ['birth', '1990-03-22 08:00'],
    ['chart', '2050-03-07 08:00'],
  ] as const)('selects the most likely of the matching moments for a %s', (purpose, expected) => {
    // The choice depends on the current date: seen from the end of 2026, the match in 1990 is
    // about 37 years back and the one in 2050 about 23 years ahead. A birth gets the past one, a
    // chart the nearer one. Faking `Date` alone leaves real timers running.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-31T12:00:00+08:00') });
    const picker = new Picker(at('1990-03-22 10:00'), 'ganZhi', purpose);
    picker.selectPillar(3, picker.pillars[3].step(-1));
    expect(picker.moment?.minuteText).toBe(expected);
    vi.useRealTimers();
  });

  // on an ordinary day, around 立春 2024 (4 February 16:27) and 30 days after a term
  test.each([
    '2024-02-10 08:00',
    '2024-02-04 16:10',
    '2024-02-04 16:40',
    '2025-05-04 00:30',
    '2025-05-04 23:30',
  ])('finds only times that have the pillars of %s, with that day among them', (text) => {
    // Pillars, search and check must share one rule, as the two rules may give a late hour such as
    // 23:30 different day pillars.
    for (const rule of ['next day', 'same day'] as const) {
      const pillars = FourPillars.of(at(text), rule);
      const times = findSolarTimesForPillars(pillars, rule);
      // All results must collapse into the one expected text. An empty result fails too, because
      // an empty set differs from a set of one.
      expect(new Set(times.map((time) => FourPillars.of(time, rule).text))).toEqual(
        new Set([pillars.text]),
      );
      // Pillars name a double hour, not a minute, so a result within its 7200 seconds counts as
      // the same time. One such match is enough, since other years can have these pillars too.
      expect(times.some((time) => Math.abs(time.secondsSince(at(text))) < 7200)).toBe(true);
    }
  });
});

/**
 * Types a text into a picker set to 2000-01-01 10:20:30. Returns the moment or the error message.
 */
function typed(text: string, calendar: 'solar' | 'lunar' = 'solar') {
  const entry = parseDateTime(text, calendar);
  // The parser reports a failure as a string and a success as an object, which lets the tables
  // below expect a message or a moment through the same function.
  if (typeof entry === 'string') return entry;
  // The odd time reveals what a text left out: a date alone keeps 10:20:30, the digits 12:30 keep
  // the 30 seconds, and 3点20分 ends in :00.
  const picker = open('2000-01-01 10:20:30', calendar);
  picker.applyInput(entry);
  return picker.moment?.secondText;
}

test('the wheels follow typed text, and turn from there', () => {
  const picker = open('2000-01-01 10:20:30', 'lunar');
  picker.setTypedText('199004090815');
  expect(picker.moment?.minuteText).toBe('1990-05-03 08:15');
  // A thirteenth digit, the first of the seconds, is dropped by the tokenizer, so the date and
  // 08:15 hold while the user is still typing. Turning a wheel then changes that moment and
  // discards the text.
  picker.setTypedText('1990040908151');
  picker.selectLunar({ day: 10 });
  expect([picker.moment?.minuteText, picker.typedText]).toEqual(['1990-05-04 08:15', '']);
});

test('converts a typed date to the other calendar, or parses it there if only that calendar has it', () => {
  const picker = open('2000-01-01 10:20:30', 'lunar');
  picker.setTypedText('199004090815');
  picker.changeMode('solar');
  expect([picker.moment?.minuteText, picker.typedText]).toEqual(['1990-05-03 08:15', '']);
  // February has no 30th, so this can't be converted from a solar date. Switching to the lunar
  // calendar reads the same digits there, and the time stays 08:15 because the text has none.
  picker.setTypedText('19900230'); // the second lunar month had 30 days
  picker.changeMode('lunar');
  expect(picker.moment?.minuteText).toBe('1990-03-26 08:15');
});

// Some rows need working out. 202504101 loses its ninth digit as the start of an unfinished hour;
// 20:30 with Z gains 8 hours and falls on the next day, while +0900 loses one; 巳时 alone gives
// 10:00, the middle of 9 to 11, but beside 9:30 it just confirms that time.
test.each([
  ['2025-04-10 12:30', '2025-04-10 12:30:30'],
  ['2025-4-1 8:05', '2025-04-01 08:05:30'],
  ['2025/4/10', '2025-04-10 10:20:30'],
  ['２０２５．４．１０', '2025-04-10 10:20:30'],
  ['20250410 1230', '2025-04-10 12:30:30'],
  ['20250410123059', '2025-04-10 12:30:59'],
  ['202504101', '2025-04-10 10:20:30'],
  ['2025-04-10T12:30:05.000', '2025-04-10 12:30:05'],
  ['2025-04-10 12:30:05.123', '2025-04-10 12:30:05'],
  ['2025-04-10T20:30:05Z', '2025-04-11 04:30:05'],
  ['2025-04-10 20:30:05 +0900', '2025-04-10 19:30:05'],
  ['2025年4月10日下午3点20分', '2025-04-10 15:20:00'],
  ['2025年4月10日（星期四）下午3:20', '2025-04-10 15:20:00'],
  ['2025-04-10 3:20 pm', '2025-04-10 15:20:00'],
  ['2025-04-10 12:20 a.m.', '2025-04-10 00:20:00'],
  ['2025/4/10 下午 11:30:15', '2025-04-10 23:30:15'],
  ['2025年4月10号晚上11点', '2025-04-10 23:00:00'],
  ['2025年4月10日晚8点半', '2025-04-10 20:30:00'],
  ['2025年4月10日傍晚6点', '2025-04-10 18:00:00'],
  ['2025年4月10日清晨5点', '2025-04-10 05:00:00'],
  ['2025年4月10日上午11点', '2025-04-10 11:00:00'],
  ['2025年4月10日午后2点', '2025-04-10 14:00:00'],
  ['2025年4月10日深夜11点', '2025-04-10 23:00:00'],
  ['2025年4月10日凌晨12点05分', '2025-04-10 00:05:00'],
  ['2025年4月10日中午1点一刻', '2025-04-10 13:15:00'],
  ['2025年4月10日正午', '2025-04-10 12:00:00'],
  ['2025年4月10日半夜两点', '2025-04-10 02:00:00'],
  ['2025年4月10日 15点', '2025-04-10 15:00:00'],
  ['2025-04-30 24:00', '2025-05-01 00:00:00'],
  ['2025年4月10日24点', '2025-04-11 00:00:00'],
  ['二〇二五年四月十日十五点三十五分', '2025-04-10 15:35:00'],
  ['一九九零年十二月二十五日早上七点整', '1990-12-25 07:00:00'],
  ['2025年4月10日巳时', '2025-04-10 10:00:00'],
  ['2025年4月10日 9:30 巳时', '2025-04-10 09:30:00'],
  ['2025年4月10日晚子时', '2025-04-10 23:00:00'],
  ['出生时间：1990年5月1日8时30分', '1990-05-01 08:30:00'],
  ['出生日期：1990-05-01 8:30', '1990-05-01 08:30:30'],
  ['1990。05。01', '1990-05-01 10:20:30'],
  ['712年2月12日', '712-02-12 10:20:30'],
  ['1990年闰5月15日', '1990-07-07 10:20:30'],
  ['農曆二〇二四年正月初一', '2024-02-10 10:20:30'],
  ['2024年腊月廿九', '2025-01-28 10:20:30'],
  ['一九九〇年 四月十二 辰时', '1990-05-06 08:00:00'],
  ['农历2024年（甲辰年）八月十五日戊辰时', '2024-09-17 08:00:00'],
])('parses %s', (text, moment) => {
  expect(typed(text)).toBe(moment);
});

/** Births as written in messages, tables and other programs, and by users. */
test.each(
  Object.entries({
    '1990-05-03 10:20:30': [
      '1990—05—03',
      '1990，5，3',
      '1990 5月3日',
      '１９９０年５月３日',
      '张三 1990年5月3日',
      '李四 35岁 1990-05-03',
      '江阴 1990-05-03',
      '姓名 张三 性别 男 出生 1990年5月3日 住址 北京市东城区 公民身份号码 11010119900503001X',
      '农历1990.4.9',
      '1990.4.9（农历）',
      '1990年农历四月初九',
      '庚午年（1990年）四月初九',
      '1990年5.3号',
      '1990年农历4.9',
      '1990年生，5月3日',
      'l99O年5月3日',
      '一九九0年五月三日',
      '公历：1990年5月3日 农历：庚午年四月初九',
      '阳历1990年5月3日（阴历1990年四月初九）',
    ],
    '1990-05-03 08:15:30': [
      '1990.5.3 8.15',
      '出生年月日时：1990 5 3 8 15',
      '1990\t5\t3\t8\t15',
      '19900503 0815',
      '1990年5月3日（阳历） 0815',
      '1990-05-03-08-15',
      '1990-5-3 8 15',
      '1990-05-03 815',
      '08:15 1990-05-03',
      '男 1990-05-03 08:15',
      '出生日期:1990年05月03日 出生时间:08:15',
      '王五\t女\t1990/5/3 8:15\t湖南省长沙市',
      '张晨 1990-05-03 8:15 13812345678',
      '张晚三 1990-05-03 8:15',
      'zhang san, male, 1990-05-03 08:15',
      '**出生时间**：1990 年 5 月 3 日 08:15（北京时间，UTC+8）',
      '1990年5月3日（庚午年）周四 属马 08:15出生',
      '八字：庚午 庚辰 乙酉 庚辰 1990-05-03 08:15',
      '老师下午好，有两点想问：1990-05-03 8:15',
    ],
    '1990-05-03 08:15:00': [
      '1990-05-03 08:15:00.0',
      '1990/5/3 上午 8:15:00',
      '{"birthday":"1990-05-03T08:15:00.000+08:00"}',
      '我是1990年5月3日早上8点15分出生的，女',
      '一九九零年五月三号上午八点十五',
      '一九九〇年五月三日 星期四八点一刻',
      '1990年5月3日8點15分',
      '1990-05-03 08:15（辰时）',
      '乾造 公历1990年5月3日8时15分 农历四月初九辰时',
      '1990年5月3日早上八点十五分，六斤八两',
    ],
    '1990-05-03 08:00:00': [
      '1990年5月3号早八点',
      '1990.4.9阴历早8点',
      '1990年农曆四月初九 辰時',
      '公历1990年5月3日 农历庚午年四月初九 8点',
      '1990-5-3 辰时7-9',
      '1990年5月3日八点三公斤',
      '1990年（属马）5月3日早上8点',
      '1990年农历四月初九八点',
      '1990年5月3日辰时（07:00-08:59）',
      '出生时辰：辰时 1990-05-03',
      '1990年5月3日 大约8点左右',
      '1990年5月3日早上8点 一个女孩',
      '1990年5月3日8点六斤八两',
    ],
    '1990-05-03 08:30:00': ['199005038点半'],
    '1990-05-03 07:45:00': ['1990年5月3日辰时三刻'],
    '1990-05-03 21:30:00': ['1990年5月3日亥时九点半', '1990年5月3日晚大概九点半'],
    '1990-05-03 15:20:30': ['生辰时间：1990-05-03 15:20'],
    '1990-05-03 20:00:00': ['1990年5月3日8:00pm出生'],
    '1990-01-27 08:15:00': ['1990年大年初一早上八点一十五分'],
    '2001-05-03 08:15:30': ['二OO一年五月三日 8;15（夏令时）'],
    '2000-01-28 10:00:00': ['二〇〇〇年一月二十八上午十点'],
    '1990-05-03 15:20:00': ['下午3:20 1990-05-03', '1990-05-03 3:20下午', 'Sam 1990-05-03 3:20 PM'],
    '1990-05-03 09:05:00': ['1990年5月3日 9点零5分', '1990年5月3日 九点零五'],
    '1990-05-03 00:15:00': ['1990年5月3日零时十五分', '1990年5月3日12：15凌晨'],
    '1990-05-03 23:30:00': ['1990-05-03 23:30 子时', '1990年5月3日夜里十一点半'],
    '1990-06-23 10:20:30': ['农历1990年闰五月初一', '1990年闰5月1日', '1990年润五月初一'],
    '1985-11-12 22:00:00': ['1985年 农历 十月 初一 亥时'],
    '1991-01-08 10:20:30': ['1990冬月廿三', '一九九〇年十一月二十三'],
  }).flatMap(([moment, texts]) => texts.map((text) => [text, moment])),
)('parses %s as %s', (text, moment) => {
  // Each text of a moment's list becomes a row of its own, so another spelling needs one more
  // string. Typos are repaired before tokens are cut: l99O年 is put in lower case, then l before a
  // digit becomes 1 and o after digits becomes 0, which gives 1990年.
  expect(typed(text)).toBe(moment);
});

test('reads a date as solar beside its lunar equivalent, even in the lunar picker', () => {
  // The lunar date confirms the solar one, as both are the same day. With 初十 instead of 初九 the
  // text would name two days and be rejected, as in the table further down.
  expect(typed('1990年5月3日 农历四月初九', 'lunar')).toBe('1990-05-03 10:20:30');
});

test('replaces a day after the end of its month by the last one, and adds a note', () => {
  // An adjusted entry is still an object, with a note, so it can be applied. The 29th is adjusted
  // because February can have it; 20250432 below is an error, as no April has 32 days.
  expect(parseDateTime('19910229', 'solar')).toMatchObject({
    note: '1991年2月没有29日，已改为28日',
  });
  expect(typed('19910229')).toBe('1991-02-28 10:20:30');
  expect(parseDateTime('20251230', 'lunar')).toMatchObject({
    note: '农历2025年十二月没有三十，已改为廿九',
  });
  expect(typed('2025年腊月三十')).toBe('2026-02-16 10:20:30');
});

// Without a year, the next occurrence counts, today included: 1月1日 stays on the current day. 腊月廿三
// still belongs to the lunar year that ends on 5 February 2027, so it falls in January. 甲辰年
// doesn't fix a year because the name returns every 60 years.
test.each([
  ['八月十五', '2027年9月15日'],
  ['腊月廿三', '2027年1月30日'],
  ['1月1日', '2027年1月1日'],
  ['农历1月1日', '2027年2月6日'],
  ['大年初一', '2027年2月6日'],
  ['12.25', FORMAT_MESSAGE],
  ['26-10-1', MISSING_YEAR_MESSAGE],
  ['甲辰年八月十五', MISSING_YEAR_MESSAGE],
])('on New Year 2027, %s in the almanac is %s', (text, expected) => {
  vi.useFakeTimers({ now: new Date(2027, 0, 1, 9) });
  const found = parseUpcomingDate(text, 'solar');
  expect(typeof found === 'string' ? found : found.date.text).toBe(expected);
  vi.useRealTimers();
});

test('parses digits in the selected calendar, unless the text names the other one', () => {
  expect(typed('20250101', 'lunar')).toBe('2025-01-29 10:20:30');
  expect(typed('公历2025年1月1日', 'lunar')).toBe('2025-01-01 10:20:30');
});

// Rejected are texts with more than one reading as well as impossible values. 1990年四月十五点 may be
// the 10th at 5 or a day left out before 15:00. The phone number could be cut into 1381-01-21 23,
// which the tokenizer's pattern for compact dates rules out. 24:00 on the last day of 9999 would
// lead to year 10000.
test.each([
  ['2025041', FORMAT_MESSAGE],
  ['25-4-10', MISSING_YEAR_MESSAGE],
  ['庚午年 辛巳月 乙酉日 庚辰时', '四柱请在“干支”中选择'],
  ['庚午年 辛巳月 乙酉日', FORMAT_MESSAGE],
  ['90年5月3日', MISSING_YEAR_MESSAGE],
  ['國曆112年5月3日', MISSING_YEAR_MESSAGE], // 2023 in Taiwan
  ['10000-1-1', FORMAT_MESSAGE],
  ['2025110 8', FORMAT_MESSAGE],
  ['4月10日 8:30', MISSING_YEAR_MESSAGE],
  ['2025年4月 8点', FORMAT_MESSAGE],
  ['甲辰年正月初一', MISSING_YEAR_MESSAGE],
  ['10/11/1990', FORMAT_MESSAGE],
  ['May 1, 1990', FORMAT_MESSAGE],
  ['13810121234', FORMAT_MESSAGE], // a phone number
  ['SF1990050312345', FORMAT_MESSAGE],
  ['110105200005030012', FORMAT_MESSAGE], // an identity card number
  ['1990年四月十五点', FORMAT_MESSAGE],
  ['1990年四月二十二十二点', FORMAT_MESSAGE],
  ['20250432', '2025年4月没有32日'],
  ['15821010', '1582年10月没有10日'],
  ['00000101', '日期格式错误'],
  ['20251301', '日期格式错误'],
  ['2025041025', '小时范围 0-23'],
  ['202504102430', '小时范围 0-23'],
  ['9999-12-31 24:00', '日期格式错误'],
  ['202504101261', '分钟范围 0-59'],
  ['农历20250231', '农历2025年二月没有31日'],
  ['1990年闰4月15日', '农历1990年没有闰四月'],
  ['农历237年3月1日', '农历237年没有三月'],
  ['农历99991229', '日期格式错误'],
  ['2025年4月10日上午12:30', '“上午12点”不明确，请用 24 小时制，如 15:20'],
  ['2025年4月10日晚上12点', '“晚上12点”不明确，请用 24 小时制，如 15:20'],
  ['2025年4月10日上午15点', '“上午15点”不明确，请用 24 小时制，如 15:20'],
  ['2025年4月10日下午', '请写出下午几点'],
  ['2025年4月10日子时', '子时分属两天，请写 0:30 或 23:30'],
  ['2025年4月10日 15:20 巳时', '15点不在巳时'],
  ['2025年4月10日 8:30-9:00', '“8:30-9:00”是一段时间，请写出时刻，如 8:15'],
  ['2025年4月10日 8-9', '“8-9”是一段时间，请写出时刻，如 8:15'],
  ['2025年4月10日八到九点', '“八到九点”是一段时间，请写出时刻，如 8:15'],
  ['1990年5月3日 农历四月初十', '其中有两个不同的日期，请只写一个'],
  ['生于1990年5月3日，卒于2020年1月1日', '其中有两个不同的日期，请只写一个'],
  ['公历/农历 1990-05-03', '请只写公历或农历'],
  ['1990年5月3日，过农历生日', '请只写公历或农历'],
  ['1990年5月3日（农历庚午年）', '请只写公历或农历'],
  ['1990年5月3日子时12点半', '子时分属两天，请写 0:30 或 23:30'],
  ['1990年5月3日早子时 23:30', '23点不在早子时'],
])('rejects %s: %s', (text, reason) => {
  expect(typed(text)).toBe(reason);
});

/** Unparsed text beside a date and a time may change their meaning. */
test.each([
  ['2025年4月10日差5分3点', '差5分'],
  ['2025年4月10日快9点', '快'],
  ['2025年4月10日的第二天', '第二天'],
  ['2025年4月10日-12日', '12日'],
  ['2025-04-10 123', '123'], // 1:23, or the start of 12:30
  ['张三,2025-04-10,1', '1'],
  ['2025-04-10 1200元', '1200元'],
  ['2025年4月10日 真太阳时 8:15', '真太阳时'],
  ['2025年4月10日 寅初', '寅初'],
  ['2025-04-10 晚子', '晚子'],
  ['2025年4月10日早上七八点', '七八点'],
  ['2025年4月10日三更', '三更'],
  ['2025年4月10日晚', '晚'],
  ['2025年4月10日早上或晚上8点', '或晚上'],
  ['2025年4月10日吃早饭时', '吃早饭时'],
  ['预产期2025年4月10日，早了两天', '早了两天'],
  ['2025-04-10 08:15 EST', 'est'],
  ['2025-04-10 08:15 纽约时间', '纽约时间'],
  ['2025-04-10 08:15（新疆时间）', '新疆时间'],
  ['20250410点', '点'], // the tenth, or the first at 0
  ['2025-04-10 日本时间08:15', '日本时间'],
  ['UTC 2025-04-10 08:15', 'utc'],
  ['阴力2025年4月10日', '阴力'],
  ['民国112年5月3日', '民国'],
  ['佛历2533年5月3日', '佛历'],
  ['公元前221年5月3日', '公元前'],
])('rejects %s because of %s', (text, word) => {
  // The quoted word comes from the normalized text, so EST and UTC are expected in lower case.
  expect(typed(text)).toBe(`无法识别“${word}”，请写成 2025年4月10日 15:20`);
});

test.each([
  ['slowly', 150, 50],
  ['upwards', -1000, 64],
  ['downwards', 1000, 36],
  ['beyond the end', -9000, 99],
])('a wheel released %s stops on a row', (_, speed, expected) => {
  // The arguments are the first row, the number of rows and the height of a row in pixels. A
  // negative speed means that the finger moves up, towards higher rows: 1000 pixels per second
  // carry the wheel 14 rows, to 64 or 36, and -9000 is stopped at 99, the last of 100 rows.
  const wheel = new WheelMotion(50, 100, 36);
  wheel.grab(0);
  wheel.release(speed, 0);
  // The value is selected before the wheel rests.
  expect([wheel.target, wheel.held]).toEqual([expected, false]);
  // Times are points on one clock in milliseconds, not durations, so this means 5 seconds after
  // the release at 0.
  wheel.advance(5000);
  expect([wheel.position, wheel.moving]).toEqual([expected, false]);
});

test('a wheel follows the finger, with resistance beyond its ends, and continues from where it was caught', () => {
  const wheel = new WheelMotion(1, 12, 36);
  wheel.drag(36); // without being held
  wheel.grab(0);
  expect([wheel.position, wheel.held]).toEqual([1, true]);
  // Each number is the movement since the last call. -18 pixels are half a row, so 1 becomes 1.5,
  // which rounds to row 2. The last 36 pixels would lead to -1, but beyond the end they count for
  // 0.3 of that, while the row stays at 0.
  const positions = [-18, -18, 72, 36].map((pixels) => {
    wheel.drag(pixels);
    return [wheel.position, wheel.row];
  });
  expect(positions).toEqual([
    [1.5, 2],
    [2, 2],
    [0, 0],
    [-0.3, 0],
  ]);
  wheel.release(0, 0);
  wheel.turnTo(11, 0);
  // Catches the wheel 50 milliseconds into its turn from -0.3 to 11, so it must be held somewhere
  // between the rows and no longer advance.
  wheel.grab(50);
  const { position } = wheel;
  expect(position > 0 && position < 11).toBe(true);
  wheel.advance(5000);
  expect([wheel.position, wheel.moving]).toEqual([position, false]);
  wheel.release(-400, 0);
  wheel.advance(10);
  // -400 pixels per second for 10 milliseconds are 4 pixels, or 4/36 of a row, so the release
  // doesn't make the wheel jump or stall.
  expect(wheel.position - position).toBeCloseTo(4 / 36, 1); // at the speed of the finger
  // Five seconds have passed without a call to `advance`, so the wheel first has to finish its old
  // movement up to that time. Starting from the stale position would make it jump.
  wheel.turnTo(0, 5000);
  expect(wheel.position).toBe(wheel.row); // where it has come to rest in the meantime
  expect(wheel.row).toBeGreaterThan(0);
  wheel.jumpTo(20);
  expect([wheel.position, wheel.target]).toEqual([11, 11]);
});

test('a wheel that is turned far starts shortly before the row', () => {
  const wheel = new WheelMotion(1990, 10_001, 36);
  // The rows build on each other, as every turn begins where the last one ended. From 1990 to 25
  // the wheel starts at 39, 14 rows before its goal, and from 25 to 2000 at 1986; the 5 rows from
  // 2000 to 1995 are short enough to be turned in full.
  for (const [row, start] of [
    [25, 39],
    [2000, 1986],
    [1995, 2000],
  ]) {
    wheel.turnTo(row, 0);
    expect(wheel.position).toBe(start);
    wheel.advance(5000);
    expect(wheel.position).toBe(row);
  }
});

test('a wheel that is turned beyond its ends stops on the last row', () => {
  const wheel = new WheelMotion(8, 12, 36);
  for (const [step, expected] of [
    [10, 11],
    [-20, 0],
  ]) {
    // Steps are added to the target, not to the position, which is still on its way as time
    // doesn't advance here. 8 + 10 is limited to 11, and 11 - 20 to 0.
    wheel.turnTo(wheel.target + step, 0);
    expect(wheel.target).toBe(expected);
  }
});

test.each([
  ['1990 PageDown Backspace 5', 2005],
  ['1990 ArrowUp ArrowUp Backspace 5', 1985],
  ['1990 Backspace 5', 1995],
])('edits the year that the wheel shows: %s', (keys, expected) => {
  // Provides the members that the keyboard uses here. Row 0 is year 1, so 1990 is row 1989, and 1
  // is added again in the final check.
  const controller = {
    target: 0,
    options: { count: 10001, label: '年', text: (row: number) => String(row + 1) },
    turnAndReport: (row: number) => {
      controller.target = row;
    },
  };
  const keyboard = new WheelKeyboard(controller as unknown as WheelController);
  // Typing the four digits leaves 1990 as the number being edited. After PageDown or an arrow,
  // Backspace must edit the year shown instead: two ArrowUps lead to 1988, Backspace leaves 198,
  // and 5 makes it 1985. One keyboard gets all the keys, since it has to remember the digits
  // between them.
  for (const key of keys.replace('1990', '1 9 9 0').split(' ')) {
    keyboard.onKeyDown({ key, isTrusted: true, preventDefault() {} } as Parameters<
      WheelKeyboard['onKeyDown']
    >[0]);
  }
  expect(controller.target + 1).toBe(expected);
});
