import { expect, test } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { collectShenshaGroups, dayShenshaSummary, isYangCastingDay, seasonOfMoment } from './divination_shensha';

/** First year shensha, season, a month shensha, 禄 and 驿马. In 2024, 立春 was at 16:27 and 立夏 at 08:10. */
test.each([
  ['2024-02-04 16:26', '太岁-卯 冬季 天鸡-戌 禄-巳 驿马-申'], // 戊戌
  ['2024-02-04 16:28', '太岁-辰 春季 天鸡-酉 禄-巳 驿马-申'],
  ['2024-02-04 23:30', '太岁-辰 春季 天鸡-酉 禄-午 驿马-巳'], // counts as 己亥
  ['2024-05-05 08:00', '太岁-辰 春季 天鸡-未 禄-午 驿马-亥'], // 己巳
  ['2024-05-05 09:00', '太岁-辰 夏季 天鸡-午 禄-午 驿马-亥'],
  ['2024-12-31 12:00', '太岁-辰 冬季 天鸡-亥 禄-午 驿马-亥'], // 己巳 again
])('at %s gives %s', (text, entries) => {
  const moment = LocalDateTime.parse(text);
  const groups = collectShenshaGroups(moment);
  const find = (group: keyof typeof groups, name: string) =>
    groups[group].find((entry) => entry.startsWith(`${name}-`));
  expect(
    [
      groups.年支神煞[0],
      seasonOfMoment(moment),
      find('月支神煞', '天鸡'),
      find('日干神煞', '禄'),
      find('日支神煞', '驿马'),
    ].join(' '),
  ).toBe(entries);
  expect(Object.values(groups).map((group) => group.length)).toEqual([12, 13, 24, 6, 10]);
});

test('lists and summarizes the shensha of a 甲子 day in summer', () => {
  const moment = LocalDateTime.parse('2024-06-29 12:00'); // 甲子
  const groups = collectShenshaGroups(moment);
  expect(groups.日支神煞).toEqual(expect.arrayContaining(['驿马-寅', '华盖-辰', '将星-子']));
  expect(groups.季节神煞).toContain('天赦-甲午');
  expect(dayShenshaSummary(groups)).toHaveLength(93);
  expect(dayShenshaSummary(groups, 50)).toMatch(/^驿马-寅 {2}.* {2}晴朗\.\.\.$/);
});

test('determines the polarity of a day by the calendar date, even after 23:00', () => {
  expect(isYangCastingDay(LocalDateTime.parse('2024-02-04 23:30'))).toBe(true);
});
