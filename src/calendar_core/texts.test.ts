import { expect, test } from 'vitest';
import { fetalGodPosition, pengzuText } from './almanac/day_attributes';
import { festivalText } from './almanac/festivals';
import { ninePeriod, nineStarText, yearNineStar } from './almanac/nine_stars';
import { dayOfTerm, periodDayText } from './almanac/seasons';
import { Ganzhi } from './core/cycle';
import { LocalDateTime } from './core/local_date_time';
import { LunarDate } from './core/lunar_date';
import { FourPillars, GanzhiDay } from './core/pillars';
import { SolarDate } from './core/solar_date';
import { hourName, julianDayText, lunarTimeText } from './core/text';
import { TibetanDate } from './tibetan/tibetan';

const time = LocalDateTime.parse('2024-02-10 08:05');
const { date } = time;
const day = GanzhiDay.of(date);

test.each([
  ['2024年', date.solarMonth.yearText],
  ['2024年2月第二周', date.week.text],
  ['2024年2月10日 08:05:00', time.text],
  ['2451545.0', julianDayText(2451545)],
  ['2451544.5', julianDayText(SolarDate.of(2000, 1, 1).julianDay)],
  ['农历庚子年闰四月初一', LunarDate.of(2020, -4, 1).text],
  ['农历甲辰年正月初一戊辰时', lunarTimeText(time)],
  ['农历甲辰年正月初一丙子时', lunarTimeText(LocalDateTime.parse('2024-02-10 23:00'))],
  ['子时 子时 丑时', [23, 0, 1].map(hourName).join(' ')],
  ['甲辰年', day.yearText],
  ['甲辰年丙寅月', day.monthText],
  ['甲辰年丙寅月甲辰日', day.text],
  ['甲辰 丙寅 甲辰', day.shortText],
  ['甲辰 丙寅 甲辰 戊辰', FourPillars.of(time).text],
  ['甲辰年丙寅月甲辰日戊辰时', FourPillars.of(time).longText],
  ['立春第7天', periodDayText(dayOfTerm(date))],
  ['一白水 二黑土 五黄土 九紫火', [1, 2, 5, 9].map(nineStarText).join(' ')],
  ['农历甲辰年正月初一 春节', festivalText(LunarDate.ofSolarDate(date), '春节')],
  ['甲不开仓财物耗散 辰不哭泣必主重丧', pengzuText(day.dayPillar)],
  ['仓库栖 外正北', fetalGodPosition(Ganzhi.named('壬辰'))],
  ['第十七饶迥木龙年正月初一', TibetanDate.ofSolarDate(date).text],
])('formats %s', (text, formatted) => {
  expect(formatted).toBe(text);
});

test.each([
  [1864, '一运', '上元', 1],
  [1924, '四运', '中元', 4],
  [1984, '七运', '下元', 7],
  [2024, '九运', '下元', 3],
  [1863, '九运', '下元', 2],
])('%i is in %s and %s, with the star %i', (year, name, era, star) => {
  expect([ninePeriod(year), yearNineStar(year)]).toEqual([{ name, era }, star]);
});
