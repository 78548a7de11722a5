import { expect, test } from 'vitest';
import { houseGuaOf, lifeGuaOf } from './cast';

test.each([
  ['男', 1990, '坎命'],
  ['女', 1990, '艮命'],
  ['男', 1984, '兑命'],
  ['男', 1950, '坤命'],
  ['女', 2008, '艮命'],
  ['男', 1999, '坎命'],
  ['男', 2000, '离命'],
  ['女', 2000, '乾命'],
  ['男', 2024, '震命'],
  ['女', 2024, '震命'],
  ['男', 2100, '艮命'],
  [' 女 ', 1900, '艮命'],
])('%s born in %d: %s', (gender, year, name) => {
  expect(lifeGuaOf(gender, year)?.name).toBe(name);
});

test('returns no life trigram without a gender or a year', () => {
  expect([lifeGuaOf('', 1990), lifeGuaOf('male', 1990), lifeGuaOf('男')]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

test.each([
  ['坐北朝南', '坎宅 东四宅', '生气 延年 绝命 天医 - 祸害 五鬼 伏位 六煞'],
  ['坐东北朝西南', '艮宅 西四宅', '绝命 祸害 生气 六煞 - 延年 伏位 五鬼 天医'],
  ['坐东朝西', '震宅 东四宅', '延年 生气 祸害 伏位 - 绝命 六煞 天医 五鬼'],
  ['坐东南朝西北', '巽宅 东四宅', '伏位 天医 五鬼 延年 - 六煞 绝命 生气 祸害'],
  ['坐南朝北', '离宅 东四宅', '天医 伏位 六煞 生气 - 五鬼 祸害 延年 绝命'],
  ['坐西南朝东北', '坤宅 西四宅', '五鬼 六煞 伏位 祸害 - 天医 生气 绝命 延年'],
  ['坐西朝东', '兑宅 西四宅', '六煞 五鬼 天医 绝命 - 伏位 延年 祸害 生气'],
  ['坐西北朝东南', '乾宅 西四宅', '祸害 绝命 延年 五鬼 - 生气 天医 六煞 伏位'],
])('%s is %s', (orientation, house, stars) => {
  const gua = houseGuaOf(orientation)!;
  expect(`${gua.name} ${gua.group}`).toBe(house);
  expect(gua.stars.map((star) => star?.name ?? '-').join(' ')).toBe(stars);
});

test('returns no house for an unknown orientation', () => {
  expect([houseGuaOf(' 坐北朝南'), houseGuaOf('北'), houseGuaOf()]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});
