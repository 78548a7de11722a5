import { expect, test } from 'vitest';
import { Ganzhi } from '../../../calendar_core/core/cycle';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { astrolabeFromBodyPalace, astrolabeFromSpiritPalace, buildAstrolabe } from './astrolabe';
import type { BirthFacts } from './birth_facts';
import type { ZiweiEngineConfig } from './config';
import type { Astrolabe, AstrolabeInput } from './model';
import { type GenderName, type StarName, starNameFromText, translateKey } from './names';
import { branchOfPalaceIndex, palaceOf, starsOf } from './palaces';
import { ziweiTianfuIndex } from './stars';

/** The defaults of the chart page. */
const appConfig: ZiweiEngineConfig = {
  ...{ yearDivide: 'normal', horoscopeDivide: 'normal', ageDivide: 'normal', algorithm: 'normal' },
  ...{ dayDivide: 'current', leapMonthMode: 'split' },
};

const exactConfig: ZiweiEngineConfig = { ...appConfig, yearDivide: 'exact', horoscopeDivide: 'exact' };

function inputOf(moment: string, gender: GenderName = 'male'): AstrolabeInput {
  return { birth: LocalDateTime.parse(moment), gender };
}

/** Returns the branches of the palaces in which stars are. */
function branchesOf(chart: Astrolabe, stars: string) {
  const names = stars.split(' ').map(starNameFromText);
  const branchOf = (star: StarName) =>
    chart.palaces.find((palace) => starsOf(palace).some(({ name }) => name === star));
  return names.map((star) => translateKey(branchOf(star)?.earthlyBranch ?? '无')).join('');
}

const summaryOf = (chart: Astrolabe) =>
  [
    `${translateKey(chart.earthlyBranchOfSoulPalace)}${translateKey(chart.fiveElementsClass)}`,
    `紫微${branchesOf(chart, '紫微')}`,
  ].join(' ');

const noon = buildAstrolabe(inputOf('2024-02-10 12:00'), appConfig);

test('computes the chart of a man born on 2024-02-10 at noon, 甲辰年正月初一午时', () => {
  expect(noon).toMatchObject({
    ...{ gender: '男', solarDate: '2024-02-10', lunarDate: '二〇二四年正月初一', chineseDate: '甲辰 丙寅 甲辰 庚午' },
    ...{
      time: '午时',
      timeRange: '11:00~13:00',
      sign: '水瓶座',
      zodiac: '龙',
      soul: 'lianZhenMaj',
      body: 'wenChangMin',
    },
    ...{ earthlyBranchOfSoulPalace: 'shenEarthly', earthlyBranchOfBodyPalace: 'shenEarthly' },
    fiveElementsClass: 'metal4th',
  });
  expect(branchesOf(noon, '紫微 七杀 天府 太阳 巨门')).toBe('亥亥巳申申');
  expect(branchesOf(noon, '禄存 擎羊 陀罗 地空 地劫')).toBe('寅卯丑巳巳');
  const transformed = noon.palaces.flatMap(starsOf).filter(({ mutagen }) => mutagen);
  const mutagens = transformed.map(({ name, mutagen }) => translateKey(name) + translateKey(mutagen!));
  expect(mutagens.sort()).toEqual(['太阳忌', '廉贞禄', '武曲科', '破军权']);

  const soul = palaceOf(noon, 'soulPalace');
  expect([soul.heavenlyStem, soul.decadal.range]).toEqual(['renHeavenly', [4, 13]]);
  expect(noon.palaces[7].decadal.range).toEqual([14, 23]);
  expect(noon.palaces.find(({ ages }) => ages[0] === 1)?.earthlyBranch).toBe('xuEarthly');
  expect(palaceOf(noon, 'originalPalace').earthlyBranch).toBe('xuEarthly');
  expect(JSON.parse(JSON.stringify(noon))).toStrictEqual(noon);
});

test('places the lesser stars and the spirits of the same chart', () => {
  expect(branchesOf(noon, '红鸾 天喜 天姚 咸池 解神 三台 八座 恩光 天贵 龙池 凤阁 天才 天寿')).toBe(
    '亥巳丑酉申辰戌卯酉申午子子',
  );
  expect(branchesOf(noon, '台辅 封诰 天巫 华盖 天官 天福 天厨 天月 天德 月德 天空 旬空')).toBe(
    '子申巳辰未酉巳戌丑酉巳寅',
  );
  expect(branchesOf(noon, 'jieLu 空亡 孤辰 寡宿 蜚廉 破碎 天刑 阴煞 天哭 天虚 天使 天伤 年解')).toBe(
    '申酉巳丑午丑酉寅寅戌卯丑午',
  );
  // From 寅 on. The four cycles begin at 巳, 寅, 辰 and 子.
  const cycle = (key: 'changsheng12' | 'boshi12' | 'suiqian12' | 'jiangqian12') =>
    noon.palaces.map((palace) => translateKey(palace[key])).join(' ');
  expect(cycle('changsheng12')).toBe('绝 胎 养 长生 沐浴 冠带 临官 帝旺 衰 病 死 墓');
  expect(cycle('boshi12')).toBe('博士 力士 青龙 小耗 将军 奏书 飞廉 喜神 病符 大耗 伏兵 官府');
  expect(cycle('suiqian12')).toBe('吊客 病符 岁建 晦气 丧门 贯索 官符 小耗 大耗 龙德 白虎 天德');
  expect(cycle('jiangqian12')).toBe('岁驿 息神 华盖 劫煞 灾煞 天煞 指背 咸池 月煞 亡神 将星 攀鞍');

  const zhongZhou = buildAstrolabe(inputOf('2024-02-10 12:00', 'female'), { ...appConfig, algorithm: 'zhongZhou' });
  expect(branchesOf(zhongZhou, '龙德 截空 劫煞 大耗 天使 天伤 空亡')).toBe('亥申巳亥丑卯无');
  expect(zhongZhou.palaces[8].suiqian12).toBe('suiPo');
});

test.each<[string, Partial<ZiweiEngineConfig>, string]>([
  // The evening half of 子 belongs to its own day or to the next one.
  ['2024-02-10 00:30', {}, '寅火六局 紫微酉'],
  ['2024-02-10 23:30', {}, '寅火六局 紫微酉'],
  ['2024-02-10 23:30', { dayDivide: 'forward' }, '寅火六局 紫微午'],
  // 闰二月 of 2023 began on March 22; its 16th day is April 6.
  ['2023-04-05 12:00', {}, '酉木三局 紫微午'],
  ['2023-04-06 12:00', {}, '戌水二局 紫微酉'],
  ['2023-04-06 12:00', { leapMonthMode: 'current' }, '酉木三局 紫微酉'],
  ['2023-04-05 12:00', { leapMonthMode: 'next' }, '戌水二局 紫微申'],
  // Between 立春 and the lunar new year, the year is still 癸卯 or already 甲辰.
  ['2024-02-05 12:00', {}, '未火六局 紫微戌'],
  ['2024-02-05 12:00', { yearDivide: 'exact' }, '未土五局 紫微亥'],
  // 立春 of 2024 was on February 4 at 16:27: 命宫 is 丁巳 before it and 己巳 after it.
  ['2024-02-04 16:20', { yearDivide: 'exact' }, '巳土五局 紫微午'],
  ['2024-02-04 16:30', { yearDivide: 'exact' }, '巳木三局 紫微子'],
  // A leap day, and a time that daylight saving time would shift.
  ['2024-02-29 12:00', {}, '申金四局 紫微午'],
  ['1988-04-17 00:30', {}, '辰土五局 紫微亥'],
])('%s with %o: %s', (moment, options, summary) => {
  expect(summaryOf(buildAstrolabe(inputOf(moment), { ...appConfig, ...options }))).toBe(summary);
});

test.each([
  ['水二局', 10, '丑寅寅'],
  ['木三局', 2, '辰丑寅'],
  ['金四局', 6, '亥辰丑'],
  ['土五局', 4, '午亥辰'],
  ['火六局', 0, '酉午亥'],
])('places 紫微 on the first days of a month (%s)', (_, soul, branches) => {
  const year = Ganzhi.named('甲子');
  const places = [1, 2, 3].map((day) =>
    ziweiTianfuIndex({ year, soul, day, lunar: { monthDayCount: 30 } } as BirthFacts),
  );
  expect(places.map(({ ziwei }) => translateKey(branchOfPalaceIndex(ziwei))).join('')).toBe(branches);
});

test('has each name, mark, age and major star once in every chart', () => {
  const birthdays = Array.from({ length: 180 }, (_, i) =>
    LocalDateTime.of(1964, 2, 13, (i * 5) % 24).plusDays(i * 131),
  );
  for (const [i, birth] of birthdays.entries()) {
    const input = inputOf(birth.secondText, i % 2 ? 'male' : 'female');
    for (const build of [buildAstrolabe, astrolabeFromBodyPalace, astrolabeFromSpiritPalace]) {
      const { palaces } = build(input, i % 3 ? appConfig : exactConfig);
      const ages = Array.from({ length: 120 }, (_, age) => age + 1);
      const sorted = (lists: readonly (readonly number[])[]) => lists.flat().sort((a, b) => a - b);
      expect(new Set(palaces.map(({ name }) => name)).size).toBe(12);
      expect(palaces.filter(({ isBodyPalace }) => isBodyPalace)).toHaveLength(1);
      expect(palaces.filter(({ isOriginalPalace }) => isOriginalPalace)).toHaveLength(1);
      expect(sorted(palaces.map((palace) => palace.ages))).toEqual(ages);
      expect(sorted(palaces.map((palace) => palace.yearlies))).toEqual(ages);
      expect(new Set(palaces.flatMap(({ majorStars }) => majorStars.map(({ name }) => name))).size).toBe(14);
      expect(palaces.flatMap(starsOf)).toHaveLength(14 + 14 + 38);
    }
  }
});

test.each([
  [{ birth: '2024-02-10' }, {}, 'birth is not a LocalDateTime: 2024-02-10'],
  [{ gender: '男' }, {}, 'unknown gender: 男'],
  [{}, { dayDivide: 'later' }, 'unknown dayDivide: later'],
])('rejects %o with %o', (request, options, message) => {
  const input = { ...inputOf('2024-02-10 12:00'), ...request } as unknown as AstrolabeInput;
  expect(() => buildAstrolabe(input, { ...appConfig, ...options } as ZiweiEngineConfig)).toThrow(message);
});
