import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { trueSolarTime } from '../../../calendar_core/core/true_solar_time';
import { castQimen } from './cast';
import type { QimenChart } from './chart_data';
import {
  initialQimenOptions,
  JU_CHOICES,
  type QimenOptions,
  type QimenRequest,
  qimenParams,
  readQimenOptions,
  withValidDefinitionMethod,
} from './options';

const cast = (moment: string, options: Partial<QimenOptions> = {}) =>
  castQimen({ ...initialQimenOptions, ...options, divineTime: LocalDateTime.parse(moment) });

const palaceWith = (chart: QimenChart, key: 'jiuXing' | 'baMen' | 'baShen', name: string) =>
  chart.gridData.find((palace) => palace[key] === name)!;

test('casts the hour 庚午 in 阳遁一局', () => {
  const chart = cast('2024-12-26 12:00');
  expect(chart).toMatchObject({
    yinYangDun: '阳遁',
    juShu: 1,
    currentJieQi: '冬至',
    dangRiGanZhi: '甲子',
  });
  expect(chart.extraInfo).toEqual({
    zhiFu: '天蓬',
    zhiShi: '休门',
    maStar: '申',
    xing: '己、戊',
    mu: '辛',
    menPo: '杜门',
  });
  expect(chart.gridData[3]).toMatchObject({
    gong: 3,
    jiuXing: '天蓬',
    baShen: '值符',
    isZhiFu: true,
  });
  expect(chart.gridData[5]).toMatchObject({
    gong: 7,
    baMen: '休门',
    isZhiShi: true,
    anTianGan: '庚',
  });
  expect(chart.gridData[8]).toMatchObject({
    jiuXing: '芮禽',
    tianGan1: ['壬', '己'],
    zhangsheng1: '冠带、临官、养、胎',
    kongWang: true,
  });
  expect(JSON.parse(JSON.stringify(chart))).toEqual(chart);
});

test('lodges the center with 艮 and determines the star and door on duty there', () => {
  const chart = cast('2024-12-29 10:00', { jiGongMethod: '阳艮阴坤', anGanMethod: '门地盘起' });
  expect([chart.zhiFu, chart.zhiShi]).toEqual(['天任', '生门']);
  expect(palaceWith(chart, 'jiuXing', '任禽')).toMatchObject({
    gong: 9,
    tianGan1: ['壬', '丙'],
    isZhiFu: true,
  });
  expect(palaceWith(chart, 'baMen', '死门').anTianGan).toBe('己');
});

/**
 * Worked out by hand: the term in force, the third of the fifteen days or of the term, and the row
 * of the table.
 */
test.each<[string, Partial<QimenOptions>, string]>([
  ['2025-02-03 22:09', {}, '阳遁9 大寒'], // 癸卯, 中元; 立春 begins at 22:10
  ['2025-02-03 22:11', {}, '阳遁5 立春'],
  ['2024-12-25 23:30', {}, '阳遁4 冬至'], // still 癸亥, 下元
  ['2024-02-29 12:00', {}, '阳遁3 雨水'], // 癸亥, 下元
  ['1988-04-17 02:30', {}, '阳遁1 清明'], // skipped by daylight saving time; 壬寅, 中元
  ['2025-06-09 12:00', { definitionMethod: '置闰法' }, '阳遁9 夏至'], // 己酉 comes before its term
  ['2024-12-26 17:00', { definitionMethod: '茅山法' }, '阳遁1 冬至'], // since 12-21 17:20
  ['2024-12-26 18:00', { definitionMethod: '茅山法' }, '阳遁7 冬至'],
  ['2025-01-16 16:00', { panMethod: '阴盘' }, '阳遁7 小寒'], // 5 + 12 + 17 + 9
  ['2025-01-16 23:30', { panMethod: '阴盘' }, '阳遁8 小寒'], // 5 + 12 + 17 + 1
  ['2025-07-25 10:00', { panMethod: '阴盘' }, '阴遁1 大暑'], // leap month six: 6 + 6 + 1 + 6
  ['2024-12-26 12:00', { school: '日家奇门' }, '阳遁1 冬至'],
  ['2024-12-25 12:00', { school: '日家奇门' }, '阳遁7 冬至'], // the last of three rounds, 下元
  // 丙子; its solstice is before the calendar's first day.
  ['0001-03-01 12:00', { school: '日家奇门' }, '阳遁4 雨水'],
  // 乙丑, still the third round 181 days after the first 甲子.
  ['2026-06-20 12:00', { school: '日家奇门' }, '阳遁4 芒种'],
  ['2025-06-24 12:00', { school: '日家奇门' }, '阴遁9 夏至'], // 甲子
  ['2024-12-26 18:00', { school: '日家奇门', definitionMethod: '茅山法' }, '阳遁4 冬至'],
  ['2024-02-05 12:00', { school: '年家奇门' }, '阴遁4 '], // 癸卯 until the lunar new year
  ['2024-02-10 00:00', { school: '年家奇门' }, '阴遁7 '],
  ['2024-02-10 00:00', { school: '月家奇门' }, '阴遁4 '], // 甲辰, 下元
  ['2024-02-10 00:00', { definitionMethod: '自选局数', selectedJuShu: '阴遁五局' }, '阴遁5 '],
  [
    '2024-02-10 00:00',
    { school: '年家奇门', definitionMethod: '自选局数', selectedJuShu: '阳遁三局' },
    '阳遁3 ',
  ],
  [
    '2024-02-10 00:00',
    { school: '月家奇门', definitionMethod: '自选局数', selectedJuShu: '阳遁三局' },
    '阳遁3 ',
  ],
])('determines the 局 at %s with %o: %s', (moment, options, ju) => {
  const chart = cast(moment, options);
  expect(`${chart.yinYangDun}${chart.juShu} ${chart.currentJieQi ?? ''}`).toBe(ju);
});

test.each([
  ['阳遁一局', '阳顺阴逆', 1],
  ['阴遁一局', '阳顺阴逆', 8],
  ['阴遁一局', '阴阳皆顺', 1],
] as const)(
  'flies the stars of %s by %s, each %i palaces after the previous one',
  (selectedJuShu, feiGongMethod, steps) => {
    const options = {
      panType: '飞盘',
      definitionMethod: '自选局数',
      selectedJuShu,
      feiGongMethod,
    } as const;
    const chart = cast('2024-12-26 12:00', options);
    const first = palaceWith(chart, 'jiuXing', '天蓬');
    const second = palaceWith(chart, 'jiuXing', '天芮');
    expect((second.gong - first.gong + 9) % 9).toBe(steps);
  },
);

test('marks the stems in their tomb on each of the plates', () => {
  // At 丁卯, 天蓬 moves from 坎 to 兑, and the stars of 坤 with its stems to 巽, the tomb of 辛 and
  // 壬.
  const { gridData } = cast('2024-12-26 06:00');
  const stems = { tianGan1: ['壬', '己'], tianGanMu1: '壬', tianGan2: ['辛'], tianGanMu2: '辛' };
  expect(gridData.find(({ gong }) => gong === 4)).toMatchObject(stems);
});

// Worked out by hand from the pillar of the school.
test.each([
  ['年家奇门', '乙巳', '2025-07-25 08:05', [3, 8], 6],
  ['月家奇门', '癸未', '2025-07-25 08:05', [2, 7], 4],
  ['日家奇门', '乙未', '2025-07-25 08:05', [4], 4],
  ['时家奇门', '庚辰', '2025-07-25 08:05', [2, 7], 8],
  ['年家奇门', '癸卯', '2024-02-05 12:00', [4], 4], // until the lunar new year
] as const)(
  'marks the void palaces and the horse star of %s for %s',
  (school, _, moment, voidPalaces, horsePalace) => {
    const { gridData } = cast(moment, { school });
    const marked = gridData.filter(({ kongWang }) => kongWang).map(({ gong }) => gong);
    expect(marked.sort()).toEqual(voidPalaces);
    expect(gridData.find(({ maStar }) => maStar)?.gong).toBe(horsePalace);
  },
);

test("uses the instant of a true solar time for the 局, and the sun's day and hour for the pillars", () => {
  // 夏至 was at 10:42. True solar time in Ürümqi was 9:18.
  const divineTime = trueSolarTime(LocalDateTime.parse('2025-06-21 11:30'), 87.6);
  expect(castQimen({ ...initialQimenOptions, divineTime })).toMatchObject({
    yinYangDun: '阴遁',
    juShu: 6,
    currentJieQi: '夏至',
    suoShuYuan: '下元',
    dangRiGanZhi: '辛酉',
  });
});

test('places all stars, doors and spirits once in every 局 at each of the sixty hours', () => {
  const variants: Partial<QimenOptions>[] = [
    { panType: '转盘', jiGongMethod: '寄坤宫法' },
    { panType: '转盘', jiGongMethod: '阳艮阴坤', anGanMethod: '门地盘起' },
    { panType: '飞盘', feiGongMethod: '阳顺阴逆' },
    { panType: '飞盘', feiGongMethod: '阴阳皆顺', anGanMethod: '门地盘起' },
  ];
  const start = LocalDateTime.parse('2024-12-26 00:00');
  for (const selectedJuShu of JU_CHOICES) {
    for (const variant of variants) {
      for (let hour = 0; hour < 60; hour++) {
        const divineTime = start.plusMinutes(hour * 120);
        const options = {
          ...initialQimenOptions,
          definitionMethod: '自选局数',
          selectedJuShu,
          ...variant,
        } as const;
        const { gridData, zhiFu, zhiShi } = castQimen({ ...options, divineTime });
        const count = variant.panType === '转盘' ? 8 : 9;
        for (const key of ['jiuXing', 'baMen', 'baShen', 'diPanBaShen'] as const) {
          const names = gridData.map((palace) => palace[key]);
          if (new Set(names.filter(Boolean)).size !== count || (count === 8 && names[4])) {
            expect.fail(`${selectedJuShu} ${JSON.stringify(variant)} ${hour}: ${key} ${names}`);
          }
        }
        const stems = gridData.flatMap((palace) => palace.tianGan1);
        const leader = gridData.find((palace) => palace.isZhiFu)!;
        const isRight =
          new Set(stems).size === 9 &&
          leader.baShen === '值符' &&
          (leader.jiuXing === zhiFu || leader.jiuXing === `${zhiFu[1]}禽`) &&
          gridData.find((palace) => palace.isZhiShi)!.baMen === zhiShi &&
          (hour % 10 ||
            gridData.every((palace) => palace.tianGan1.join() === palace.tianGan2.join()));
        if (!isRight) expect.fail(`${selectedJuShu} ${JSON.stringify(variant)} ${hour}`);
      }
    }
  }
});

test('recasts a stored chart without changes', () => {
  const divineTime = LocalDateTime.parse('2025-07-25 10:00');
  const chosen = {
    panType: '飞盘',
    definitionMethod: '自选局数',
    selectedJuShu: '阴遁二局',
  } as const;
  const request: QimenRequest = { ...initialQimenOptions, ...chosen, divineTime };
  const stored = JSON.parse(JSON.stringify(qimenParams(request)));
  expect(stored.divineTime).toBe('2025-07-25T10:00:00.000');
  expect(castQimen({ ...readQimenOptions(stored), divineTime })).toEqual(castQimen(request));
  // Old records have fewer options. Without a method there are no hidden stems.
  const old = castQimen({ ...readQimenOptions({ school: '' }), divineTime });
  expect([old.school, old.definitionMethod, old.gridData[0].anTianGan]).toEqual([
    '时家奇门',
    '拆补法',
    '',
  ]);
  expect(readQimenOptions({ definitionMethod: '自选局数' }).definitionMethod).toBe('拆补法');
});

test.each<[Partial<QimenOptions>, string]>([
  [{ school: '年家奇门' }, '默认'],
  [{ panMethod: '阴盘', definitionMethod: '茅山法' }, '默认'],
  [{ school: '月家奇门', definitionMethod: '自选局数' }, '自选局数'],
  [{ school: '日家奇门', definitionMethod: '默认' }, '拆补法'],
  [{ school: '日家奇门', definitionMethod: '置闰法' }, '置闰法'],
])('with %o the 局 is determined by %s', (change, method) => {
  expect(withValidDefinitionMethod({ ...initialQimenOptions, ...change }).definitionMethod).toBe(
    method,
  );
});

test.each([
  [{ divineTime: undefined }, 'divineTime'],
  [{ school: '刻家奇门' }, '刻家奇门'],
  [{ definitionMethod: undefined }, '定局方法'],
  [{ definitionMethod: '自选局数', selectedJuShu: '阳遁十局' }, '阳遁十局'],
  [{ anGanMethod: '天盘起' }, '天盘起'],
])('rejects %o', (overrides, message) => {
  const request = {
    ...initialQimenOptions,
    divineTime: LocalDateTime.parse('2024-12-26 12:00'),
    ...overrides,
  };
  expect(() => castQimen(request as QimenRequest)).toThrow(message);
});
