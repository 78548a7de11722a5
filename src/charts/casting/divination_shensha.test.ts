import { expect, test } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import {
  collectShenshaGroups,
  dayShenshaSummary,
  isYangCastingDay,
  seasonOfMoment,
} from './divination_shensha';

/**
 * First year shensha, season, a month shensha, 禄 and 驿马. In 2024, 立春 was at 16:27 and 立夏 at
 * 08:10.
 */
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

/** Those that do not advance by the same number of branches each time. */
// biome-ignore format: rows of a table
const IRREGULAR = {
  日德: '寅申巳亥巳寅申巳亥巳', 禄: '寅卯巳午巳午申酉亥子', 喜神: '寅亥申午巳寅亥申午巳',
  游都: '丑子寅巳申丑子寅巳申', 鲁都: '未午申亥寅未午申亥寅', 飞符: '巳辰卯寅丑午未申酉戌',
  血忌: '丑未寅申卯酉辰戌巳亥午子', 飞廉: '戌巳午未寅卯辰亥子丑申酉',
  天赦: '戊寅甲午戊申甲子', 戏神: '巳子酉辰', 飞祸: '申寅巳亥',
};

test('moves nearly every shensha evenly with the day, the month and the season', () => {
  const moments = (start: string, days: number, count: number) =>
    Array.from({ length: count }, (_, i) =>
      collectShenshaGroups(LocalDateTime.parse(start).plusDays(i * days)),
    );
  const jiaziOn = (count: number) => moments('2024-06-29 12:00', 1, count);
  const sequences = [
    jiaziOn(12).map(({ 日支神煞 }) => 日支神煞),
    jiaziOn(10).map(({ 日干神煞 }) => 日干神煞),
    moments('2024-02-20 12:00', 30, 12).map(({ 月支神煞 }) => 月支神煞),
    moments('2024-03-20 12:00', 91, 4).map(({ 季节神煞 }) => 季节神煞),
  ].flatMap((groups) => groups[0].map((_, row) => groups.map((group) => group[row].split('-'))));
  expect(sequences.map(([[name, place]]) => name + place).join(' ')).toBe(
    [
      '驿马寅 华盖辰 劫煞巳 灾煞午 亡神亥 破碎巳 将星子 雨师申 晴朗午 丘神戌 日德寅 禄寅 喜神寅 游都丑 鲁都未 飞符巳',
      '生气子 死神巳 死气午 血支丑 血忌丑 天医辰 地医戌 飞魂亥 天鬼酉 天马午 天财辰 成神巳 皇恩未 丧魄未 天鸡酉 月厌戌',
      '飞廉戌 四煞未 桃花卯 长绳亥 奸门申 阴神未 天盗寅 盗神卯 皇书寅 浴盆辰 孤辰巳 火鬼午 丧车酉 天喜戌 寡宿丑',
      '天赦戊寅 游神丑 戏神巳 哭神未 贼神卯 飞祸申',
    ].join(' '),
  );
  const irregular = sequences.flatMap((sequence) => {
    const places = sequence.map(([, place]) => '子丑寅卯辰巳午未申酉戌亥'.indexOf(place));
    const steps = places.slice(1).map((place, i) => (place - places[i] + 12) % 12);
    return new Set(steps).size > 1 || places[0] < 0
      ? [[sequence[0][0], sequence.map(([, place]) => place).join('')]]
      : [];
  });
  expect(Object.fromEntries(irregular)).toEqual(IRREGULAR);
});

test('determines the polarity of a day by the calendar date, even after 23:00', () => {
  expect(isYangCastingDay(LocalDateTime.parse('2024-02-04 23:30'))).toBe(true);
});
