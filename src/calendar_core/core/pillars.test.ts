import { expect, test } from 'vitest';
import { Ganzhi, HeavenlyStem } from './cycle';
import { LocalDateTime } from './local_date_time';
import { LuckStart } from './luck';
import { FourPillars, GanzhiDay } from './pillars';
import { SolarDate } from './solar_date';
import { nearestTimeOfEachSolarTerm, SolarTerm } from './solar_term';
import { DELTA_T, deltaTFromRows, newMoonMoment } from './sun_moon';

const at = (text: string) => LocalDateTime.parse(text);

test('agrees with published differences between dynamical and universal time, in seconds', () => {
  const years = [500, 1000, 1300, 1500, 1600, 1700, 1800, 1850, 1900, 1950, 2000];
  const published = [5710, 1570, 490, 200, 120, 9, 14, 7, -3, 29, 64];
  for (const [i, seconds] of published.entries()) {
    expect(Math.abs(deltaTFromRows(DELTA_T, years[i]) - seconds)).toBeLessThan(
      3 + Math.abs(seconds) / 50,
    );
  }
});

/** Published times, to the minute. */
test.each([
  [2000, '夏至', '2000-06-21 09:48'],
  [2000, '春分', '2000-03-20 15:35'],
  [2024, '立春', '2024-02-04 16:27'],
  [2024, '春分', '2024-03-20 11:06'],
  [2024, '寒露', '2024-10-08 03:00'],
  [2024, '大雪', '2024-12-06 23:17'],
  [2025, '立春', '2025-02-03 22:10'],
  [2025, '夏至', '2025-06-21 10:42'],
  [2026, '冬至', '2025-12-21 23:03'],
])('%i 年 %s is at %s', (year, name, time) => {
  expect(SolarTerm.named(year, name).time.plusSeconds(30).minuteText).toBe(time);
});

test.each([
  [0, '2000-01-07 02:14'],
  [297, '2024-01-11 19:57'],
  [300, '2024-04-09 02:21'],
])('new moon %i is at %s', (lunation, time) => {
  expect(LocalDateTime.ofJulianDay(newMoonMoment(lunation)).plusSeconds(30).minuteText).toBe(time);
});

test.each([
  ['2024-02-10 08:05', '甲辰 丙寅 甲辰 戊辰'],
  ['2024-02-04 16:26', '癸卯 乙丑 戊戌 庚申'],
  ['2024-02-04 16:28', '甲辰 丙寅 戊戌 庚申'],
  ['2024-01-10 12:00', '癸卯 乙丑 癸酉 戊午'],
  ['2023-12-25 12:00', '癸卯 甲子 丁巳 丙午'],
  ['1990-05-01 08:30', '庚午 庚辰 丙寅 壬辰'],
  ['2000-01-07 00:00', '己卯 丁丑 甲子 甲子'],
  ['2000-01-07 22:59', '己卯 丁丑 甲子 乙亥'],
  ['2000-01-07 23:00', '己卯 丁丑 乙丑 丙子'],
])('the pillars of %s are %s', (time, pillars) => {
  expect(FourPillars.of(at(time)).text).toBe(pillars);
});

test('keeps the day pillar until midnight with the rule `same day`', () => {
  expect(FourPillars.of(at('2000-01-07 23:30'), 'same day').text).toBe('己卯 丁丑 甲子 丙子');
});

test('changes the month pillar of a civil day on the day of its term', () => {
  expect(GanzhiDay.of(SolarDate.of(2024, 2, 3)).text).toBe('癸卯年乙丑月丁酉日');
  expect(GanzhiDay.of(SolarDate.of(2024, 2, 4)).text).toBe('甲辰年丙寅月戊戌日');
});

test.each([
  ['甲子', '海中金', '甲子', '戌亥'],
  ['癸亥', '大海水', '甲寅', '子丑'],
  ['丙午', '天河水', '甲辰', '寅卯'],
])('%s has the nayin %s, the xun head %s and the void branches %s', (name, nayin, head, voids) => {
  const pair = Ganzhi.named(name);
  expect([pair.nayin, pair.xunShou.name, pair.xunKong.join('')]).toEqual([nayin, head, voids]);
});

test.each([
  ['乙', '甲丙丁', '劫财 伤官 食神', '亥', '死'],
  ['戊', '戊癸壬', '比肩 正财 偏财', '寅', '长生'],
  ['癸', '己戊庚', '七杀 正官 正印', '卯', '长生'],
])(
  'computes ten gods and life stages for the day stem %s',
  (self, otherNames, gods, branch, stage) => {
    const stem = HeavenlyStem.named(self);
    expect([...otherNames].map((other) => stem.tenGodOf(HeavenlyStem.named(other))).join(' ')).toBe(
      gods,
    );
    expect(stem.lifeStageAt(Ganzhi.all.find((pair) => pair.branch.name === branch)!.branch)).toBe(
      stage,
    );
  },
);

test('starts luck a year later for every three days to the next 节 or back to the last', () => {
  const birth = SolarTerm.named(1990, '立夏').time.plusSeconds(-259200);
  const forward = LuckStart.of(birth, '男');
  expect(forward.offset).toEqual({ years: 1, months: 0, days: 0, hours: 0, minutes: 0 });
  expect(forward.start).toEqual(
    LocalDateTime.of(1991, 5, birth.day, birth.hour, birth.minute, birth.second),
  );
  expect([
    forward.decade(0).pillar.name,
    forward.decade(0).startAge,
    forward.decade(9).startYear,
  ]).toEqual(['辛巳', 2, 2081]);
  expect(LuckStart.of(birth.plusSeconds(1), '男').offset).toEqual({
    years: 0,
    months: 11,
    days: 29,
    hours: 23,
    minutes: 58,
  });
  const backward = LuckStart.of(birth, '女');
  expect([backward.forward, backward.decade(0).pillar.name, backward.offset.years]).toEqual([
    false,
    '己卯',
    9,
  ]);
  expect(LuckStart.of(at('1985-01-31 12:00'), '女').start.day).toBeGreaterThan(0);
});

test('finds the nearest occurrence of each solar term', () => {
  const terms = nearestTimeOfEachSolarTerm(at('2024-07-31'));
  expect([terms.size, terms.get('冬至')?.dateText, terms.get('夏至')?.dateText]).toEqual([
    24,
    '2024-12-21',
    '2024-06-21',
  ]);
});
