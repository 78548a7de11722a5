import { expect, test } from 'vitest';
import { EarthlyBranch, Ganzhi } from '../../../calendar_core/core/cycle';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { LunarDate } from '../../../calendar_core/core/lunar_date';
import { astrolabeFromBodyPalace, astrolabeFromSpiritPalace, buildAstrolabe } from './astrolabe';
import type { BirthFacts } from './birth_facts';
import type { ZiweiEngineConfig } from './config';
import type { Astrolabe, AstrolabeInput } from './model';
import { type GenderName, type StarName, starNameFromText, translateKey } from './names';
import { branchOfPalaceIndex, palaceOf, starsOf } from './palaces';
import { ziweiTianfuIndex } from './stars';

/** The defaults of the chart page. */
const appConfig: ZiweiEngineConfig = {
  yearDivide: 'normal',
  horoscopeDivide: 'normal',
  ageDivide: 'normal',
  algorithm: 'normal',
  dayDivide: 'current',
  leapMonthMode: 'split',
};

const exactConfig: ZiweiEngineConfig = {
  ...appConfig,
  yearDivide: 'exact',
  horoscopeDivide: 'exact',
};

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

test('names the sign of the sun', () => {
  const signs = Array.from({ length: 12 }, (_, i) => {
    const month = String(i + 1).padStart(2, '0');
    return [18, 24]
      .map((day) => buildAstrolabe(inputOf(`2024-${month}-${day} 12:00`), appConfig).sign)
      .join(' ');
  });
  expect(signs.join(' ')).toBe(
    '摩羯座 水瓶座 水瓶座 双鱼座 双鱼座 白羊座 白羊座 金牛座 金牛座 双子座 双子座 巨蟹座 ' +
      '巨蟹座 狮子座 狮子座 处女座 处女座 天秤座 天秤座 天蝎座 天蝎座 射手座 射手座 摩羯座',
  );
});

test('places the lesser stars by a year of their own, which may begin at 立春', () => {
  const chartBy = (horoscopeDivide: ZiweiEngineConfig['horoscopeDivide']) =>
    buildAstrolabe(inputOf('2024-02-05 12:00'), { ...appConfig, horoscopeDivide });
  const [byNewYear, byTerm] = (['normal', 'exact'] as const).map((divide) =>
    branchesOf(chartBy(divide), '龙池 凤阁'),
  );
  expect([byNewYear, byTerm]).toEqual(['未未', '申午']); // 癸卯, 甲辰
});

test('computes the chart of a man born on 2024-02-10 at noon, 甲辰年正月初一午时', () => {
  expect(noon).toMatchObject({
    gender: '男',
    solarDate: '2024-02-10',
    lunarDate: '二〇二四年正月初一',
    chineseDate: '甲辰 丙寅 甲辰 庚午',
    time: '午时',
    timeRange: '11:00~13:00',
    sign: '水瓶座',
    zodiac: '龙',
    soul: 'lianZhenMaj',
    body: 'wenChangMin',
    earthlyBranchOfSoulPalace: 'shenEarthly',
    earthlyBranchOfBodyPalace: 'shenEarthly',
    fiveElementsClass: 'metal4th',
  });
  expect(branchesOf(noon, '紫微 七杀 天府 太阳 巨门')).toBe('亥亥巳申申');
  expect(branchesOf(noon, '禄存 擎羊 陀罗 地空 地劫')).toBe('寅卯丑巳巳');
  const transformed = noon.palaces.flatMap(starsOf).filter(({ mutagen }) => mutagen);
  const mutagens = transformed.map(
    ({ name, mutagen }) => translateKey(name) + translateKey(mutagen!),
  );
  expect(mutagens.sort()).toEqual(['太阳忌', '廉贞禄', '武曲科', '破军权']);

  const soul = palaceOf(noon, 'soulPalace');
  expect([soul.heavenlyStem, soul.decadal.range]).toEqual(['renHeavenly', [4, 13]]);
  expect(noon.palaces[7].decadal.range).toEqual([14, 23]);
  expect(noon.palaces.find(({ ages }) => ages[0] === 1)?.earthlyBranch).toBe('xuEarthly');
  expect(palaceOf(noon, 'originalPalace').earthlyBranch).toBe('xuEarthly');
  expect(JSON.parse(JSON.stringify(noon))).toStrictEqual(noon);
});

test("applies the user's own mutagens of a stem", () => {
  const mutagens = { jiaHeavenly: '紫微 天机 太阳 武曲'.split(' ').map(starNameFromText) };
  const stars = buildAstrolabe(inputOf('2024-02-10 12:00'), {
    ...appConfig,
    mutagens,
  }).palaces.flatMap(starsOf);
  const transformed = stars.flatMap(({ name, mutagen }) =>
    mutagen ? translateKey(name) + translateKey(mutagen) : [],
  );
  expect(transformed.sort()).toEqual(['天机权', '太阳科', '武曲忌', '紫微禄']);
});

test('places the lesser stars and the spirits of the same chart', () => {
  expect(branchesOf(noon, '红鸾 天喜 天姚 咸池 解神 三台 八座 恩光 天贵 龙池 凤阁 天才 天寿')).toBe(
    '亥巳丑酉申辰戌卯酉申午子子',
  );
  expect(branchesOf(noon, '台辅 封诰 天巫 华盖 天官 天福 天厨 天月 天德 月德 天空 旬空')).toBe(
    '子申巳辰未酉巳戌丑酉巳寅',
  );
  expect(
    branchesOf(noon, 'jieLu 空亡 孤辰 寡宿 蜚廉 破碎 天刑 阴煞 天哭 天虚 天使 天伤 年解'),
  ).toBe('申酉巳丑午丑酉寅寅戌卯丑午');
  // From 寅 on. The four cycles begin at 巳, 寅, 辰 and 子.
  const cycle = (key: 'changsheng12' | 'boshi12' | 'suiqian12' | 'jiangqian12') =>
    noon.palaces.map((palace) => translateKey(palace[key])).join(' ');
  expect(cycle('changsheng12')).toBe('绝 胎 养 长生 沐浴 冠带 临官 帝旺 衰 病 死 墓');
  expect(cycle('boshi12')).toBe('博士 力士 青龙 小耗 将军 奏书 飞廉 喜神 病符 大耗 伏兵 官府');
  expect(cycle('suiqian12')).toBe('吊客 病符 岁建 晦气 丧门 贯索 官符 小耗 大耗 龙德 白虎 天德');
  expect(cycle('jiangqian12')).toBe('岁驿 息神 华盖 劫煞 灾煞 天煞 指背 咸池 月煞 亡神 将星 攀鞍');

  const zhongZhou = buildAstrolabe(inputOf('2024-02-10 12:00', 'female'), {
    ...appConfig,
    algorithm: 'zhongZhou',
  });
  expect(branchesOf(zhongZhou, '龙德 截空 劫煞 大耗 天使 天伤 空亡')).toBe('亥申巳亥丑卯无');
  expect(zhongZhou.palaces[8].suiqian12).toBe('suiPo');
});

/** Lunar days and hours of birth in the first month of 1984, the second of 1985 and so on. */
const DAYS = [13, 21, 5, 26, 16, 18, 6, 9, 2, 24, 17, 27];
const HOURS = '午申寅子辰酉巳卯亥戌未丑';

/** Branch, brightness and 四化 of each star in these twelve charts, by the rules of the school. */
const STAR_PLACES = `
紫微 寅旺 申旺科 寅旺 戌得 酉旺 辰得 未庙 丑庙 辰得权 未庙 午庙 卯旺科
天机 丑陷 未陷禄 丑陷权 酉旺科 申得忌 卯旺 午庙 子庙 卯旺 午庙 巳平 寅得禄
太阳 亥陷忌 巳旺 亥陷 未得 午旺 丑不 辰旺禄 戌不权 丑不 辰旺 卯庙忌 子陷
武曲 戌庙科 辰庙 戌庙 午旺 巳平 子旺禄 卯利权 酉利 子旺忌 卯利 寅得科 亥平
天同 酉平 卯平 酉平禄 巳庙权 辰平 亥庙 寅利忌 申旺 亥庙 寅利 丑不 戌平
廉贞 午平禄 子平 午平忌 寅庙 丑利 申庙 亥陷 巳陷 申庙 亥陷 戌利禄 未利
天府 寅庙 申得 寅庙 午旺 未庙 子庙 酉旺 卯得 子庙 酉旺 戌庙 丑庙
太阴 卯陷 酉旺忌 卯陷 未不禄 申利权 丑庙 戌旺科 辰陷 丑庙 戌旺科 亥庙 寅旺忌
贪狼 辰庙 戌庙 辰庙 申平 酉利禄 寅平权 亥陷 巳陷 寅平 亥陷忌 子旺 卯利
巨门 巳旺 亥旺 巳旺 酉庙忌 戌陷 卯庙 子旺 午旺禄 卯庙 子旺权 丑不 辰陷
天相 午庙 子庙 午庙 戌得 亥得 辰得 丑庙 未得 辰得 丑庙 寅庙 巳得
天梁 未旺 丑旺权 未旺 亥陷 子庙 巳得科 寅庙 申陷 巳得禄 寅庙 卯庙 午庙权
七杀 申庙 寅庙 申庙 子旺 丑庙 午旺 卯旺 酉旺 午旺 卯旺 辰庙 未庙
破军 子庙权 午庙 子庙 辰旺 巳平 戌旺 未旺 丑旺 戌旺 未旺禄 申得权 亥平
左辅 辰庙 巳平 午旺 未庙 申平 酉陷 戌庙 亥不 子旺科 丑庙 寅庙 卯陷
右弼 戌庙 酉陷 申不 未庙 午旺科 巳平 辰庙 卯陷 寅旺 丑庙 子庙 亥平
文昌 辰得 寅陷 申得科 戌陷 午陷 丑庙 巳庙 未利忌 亥利 子得 卯利 酉庙
文曲 戌陷 子得 午陷 辰得 申得 丑庙忌 酉庙 未旺科 卯旺 寅平 亥旺 巳庙
天魁 丑旺 子旺 亥旺 亥旺 丑旺 子旺 丑旺 午 卯庙 卯庙 丑旺 子旺
天钺 未旺 申庙 酉庙 酉庙 未旺 申庙 未旺 寅 巳旺 巳旺 未旺 申庙
禄存 寅庙 卯庙 巳庙 午庙 巳庙 午庙 申庙 酉庙 亥庙 子庙 寅庙 卯庙
天马 寅旺 亥平 申旺 巳平 寅旺 亥平 申旺 巳平 寅旺 亥平 申旺 巳平
地空 巳庙 卯平 酉庙 亥陷 未平 寅陷 午庙 申庙 子平 丑陷 辰陷 戌陷
地劫 巳不 未平 丑陷 亥 卯平 申庙 辰陷 寅平 戌平 酉平 午庙 子陷
火星 申陷 亥利 卯利 酉得 午庙 子陷 午庙 子陷 丑得 丑得 申陷 戌庙
铃星 辰陷 午庙 巳得 戌庙 寅庙 未利 申陷 丑得 酉得 申陷 戌庙 亥利
擎羊 卯陷 辰庙 午陷 未庙 午陷 未庙 酉陷 戌庙 子陷 丑庙 卯陷 辰庙
陀罗 丑庙 寅陷 辰庙 巳陷 辰庙 巳陷 未庙 申陷 戌庙 亥陷 丑庙 寅陷
红鸾 卯庙 寅旺 丑陷 子庙 亥庙 戌陷 酉旺 申庙 未陷 午旺 巳旺 辰庙
天喜 酉庙 申旺 未陷 午庙 巳庙 辰陷 卯旺 寅庙 丑陷 子旺 亥旺 戌陷
天姚 丑平 寅旺 卯庙 辰陷 巳平 午平 未旺 申陷 酉庙 戌庙 亥陷 子陷
咸池 酉 午 卯 子 酉 午 卯 子 酉 午 卯 子
解神 申不 申不 戌庙 戌庙 子庙 子庙 寅庙 寅庙 辰庙 辰庙 午庙 午庙
三台 辰庙 丑庙 戌旺 申旺 亥平 寅平 卯陷 未庙 丑庙 子平 午旺 巳平
八座 戌平 丑庙 辰旺 午旺 卯平 子陷 亥庙 未平 丑庙 寅庙 申庙 酉庙
恩光 卯庙 酉陷 亥不 戌庙 申平 巳平 酉陷 寅平 亥不 戌庙 午庙 戌庙
天贵 酉庙 未旺 酉庙 辰旺 戌旺 巳平 丑旺 寅平 卯旺 子庙 寅平 午庙
龙池 辰庙 巳陷 午不 未庙 申平 酉庙 戌陷 亥旺 子旺 丑平 寅平 卯庙
凤阁 戌庙 酉庙 申不 未陷 午平 巳庙 辰陷 卯旺 寅庙 丑平 子庙 亥旺
天才 申庙 申庙 辰陷 申庙 午旺 卯旺 酉旺 丑平 未平 戌陷 卯旺 亥庙
天寿 申旺 子平 申旺 申旺 寅旺 酉平 未旺 未旺 巳平 午平 巳平 丑庙
台辅 子 寅 申 午 戌 卯 亥 酉 巳 辰 丑 未
封诰 申 戌 辰 寅 午 亥 未 巳 丑 子 酉 卯
天巫 巳 申 寅 亥 巳 申 寅 亥 巳 申 寅 亥
华盖 辰庙 丑陷 戌平 未陷 辰庙 丑陷 戌平 未陷 辰庙 丑陷 戌平 未陷
天官 未庙 辰旺 巳旺 寅平 卯旺 酉平 亥旺 酉平 戌平 午庙 未庙 辰旺
天福 酉庙 申庙 子平 亥庙 卯平 寅旺 午平 巳旺 午平 巳旺 酉庙 申庙
天厨 巳 午 子 巳 午 申 寅 午 酉 亥 巳 午
天月 戌 巳 辰 寅 未 卯 亥 未 寅 午 戌 寅
天德 酉 戌 亥 子 丑 寅 卯 辰 巳 午 未 申
月德 巳 午 未 申 酉 戌 亥 子 丑 寅 卯 辰
天空 丑平 寅陷 卯平 辰庙 巳庙 午庙 未陷 申旺 酉旺 戌陷 亥平 子陷
旬空 戌陷 亥平 戌陷 亥平 戌陷 亥平 戌陷 亥平 戌陷 亥平 申庙 酉庙
截空 申 午 辰 寅 子 申 午 辰 寅 子 申 午
空亡 酉 未 巳 卯 丑 酉 未 巳 卯 丑 酉 未
孤辰 寅平 寅平 巳陷 巳陷 巳陷 申平 申平 申平 亥陷 亥陷 亥陷 寅平
寡宿 戌陷 戌陷 丑平 丑平 丑平 辰陷 辰陷 辰陷 未不 未不 未不 戌陷
蜚廉 申 酉 戌 巳 午 未 寅 卯 辰 亥 子 丑
破碎 巳陷 丑陷 酉平 巳陷 丑陷 酉平 巳陷 丑陷 酉平 巳陷 丑陷 酉平
天刑 酉 戌 亥 子 丑 寅 卯 辰 巳 午 未 申
阴煞 寅 子 戌 申 午 辰 寅 子 戌 申 午 辰
天哭 午陷 巳不 辰平 卯庙 寅平 丑庙 子平 亥平 戌平 酉不 申庙 未平
天虚 午平 未陷 申庙 酉旺 戌陷 亥平 子陷 丑庙 寅旺 卯庙 辰陷 巳旺
天使 卯平 寅平 酉陷 子陷 酉陷 巳平 戌陷 丑陷 午平 申平 子陷 未平
天伤 丑平 子陷 未陷 戌平 未陷 卯陷 申平 亥旺 辰平 午陷 戌平 巳平
年解 戌庙 酉旺 申利 未得 午庙 巳旺 辰庙 卯庙 寅庙 丑得 子庙 亥得
长生 巳 亥 亥 寅 申 寅 申 巳 巳 巳 亥 寅
沐浴 午 戌 戌 卯 酉 丑 未 午 午 辰 戌 卯
博士 寅 卯 巳 午 巳 午 申 酉 亥 子 寅 卯
力士 卯 寅 辰 未 午 巳 未 戌 子 亥 丑 辰
岁建 子 丑 寅 卯 辰 巳 午 未 申 酉 戌 亥
晦气 丑 寅 卯 辰 巳 午 未 申 酉 戌 亥 子
将星 子 酉 午 卯 子 酉 午 卯 子 酉 午 卯
攀鞍 丑 戌 未 辰 丑 戌 未 辰 丑 戌 未 辰
`;

test('places 命宫, 身宫 and every star in charts of twelve years, months and hours', () => {
  const charts = DAYS.map((day, i) => {
    const date = LunarDate.of(1984 + i, i + 1, day).toSolarDate();
    const birth = LocalDateTime.ofDate(date, EarthlyBranch.named(HOURS[i]).index * 2);
    return buildAstrolabe({ birth, gender: i % 4 < 2 ? 'male' : 'female' }, appConfig);
  });
  const placeOf = (name: string) => (chart: Astrolabe) => {
    for (const palace of chart.palaces) {
      const star = starsOf(palace).find((one) => translateKey(one.name) === name);
      const spirits = [palace.changsheng12, palace.boshi12, palace.suiqian12, palace.jiangqian12];
      if (!star && !spirits.some((spirit) => translateKey(spirit) === name)) continue;
      const { brightness, mutagen } = star ?? {};
      return [palace.earthlyBranch, brightness, mutagen]
        .map((key) => (key ? translateKey(key) : ''))
        .join('');
    }
  };
  const rows = STAR_PLACES.trim().split('\n');
  expect(
    rows.map((row) => [row.split(' ')[0], ...charts.map(placeOf(row.split(' ')[0]))].join(' ')),
  ).toEqual(rows);

  const heads = charts.map(
    ({ zodiac, palaces, soul, body, fiveElementsClass, earthlyBranchOfBodyPalace }) => {
      const { heavenlyStem, earthlyBranch } = palaceOf({ palaces }, 'soulPalace');
      const keys = [earthlyBranchOfBodyPalace, fiveElementsClass, soul, body];
      return [
        zodiac,
        translateKey(heavenlyStem) + translateKey(earthlyBranch),
        ...keys.map(translateKey),
      ].join(' ');
    },
  );
  expect(heads).toEqual([
    '鼠 壬申 申 金四局 廉贞 火星',
    '牛 癸未 亥 木三局 武曲 天相',
    '虎 庚寅 午 木三局 禄存 天梁',
    '兔 乙巳 巳 火六局 武曲 天同',
    '龙 甲寅 戌 水二局 禄存 文昌',
    '蛇 甲戌 辰 火六局 禄存 天机',
    '马 己卯 丑 土五局 文曲 火星',
    '羊 甲午 子 金四局 破军 天相',
    '猴 辛亥 酉 金四局 巨门 天梁',
    '鸡 乙丑 酉 金四局 巨门 天同',
    '狗 己巳 未 木三局 武曲 文昌',
    '猪 戊子 寅 火六局 贪狼 天机',
  ]);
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
  expect(places.map(({ ziwei }) => translateKey(branchOfPalaceIndex(ziwei))).join('')).toBe(
    branches,
  );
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
      expect(
        new Set(palaces.flatMap(({ majorStars }) => majorStars.map(({ name }) => name))).size,
      ).toBe(14);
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
  expect(() => buildAstrolabe(input, { ...appConfig, ...options } as ZiweiEngineConfig)).toThrow(
    message,
  );
});
