import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import {
  castDaojiaXiaoliuren,
  castJiangshiXiaoliuren,
  type DaojiaRequest,
  type JiangshiRequest,
} from './cast';

// 三月初五辰时, the example of the textbooks.
const qiGuaTime = LocalDateTime.parse('2024-04-13 08:00');

test('casts a 道家 chart of the third month, day five, 辰', () => {
  const chart = castDaojiaXiaoliuren({ method: 'time', timeType: '月日时', qiGuaTime });
  expect(chart).toMatchObject({
    tianGong: '速喜',
    diGong: '大安',
    renGong: '小吉',
    shiChen: '辰时',
  });
  // 人宫 is water, 辰 earth; 天宫 fire, 地宫 wood.
  expect(chart.tiYongRelation).toBe('用克体');
  expect(Object.values(chart.sanGongRelations)).toEqual(['人克天', '人生地', '地生天']);
  expect(chart.baGuaJuXiang).toBe('乾');
  expect(chart.zhuanTaiJi.父母).toEqual(['大安', '小吉', '赤口']);
  expect(JSON.parse(JSON.stringify(chart))).toEqual(chart);
});

test('determines trigrams and plates of a 道家 chart with yin palaces', () => {
  const chart = castDaojiaXiaoliuren({ method: 'number', originalNumbers: [0, 0, 0], qiGuaTime });
  expect([chart.tianGong, chart.diGong, chart.renGong]).toEqual(['赤口', '大安', '赤口']);
  expect([chart.baGuaJuXiang, chart.originalNumbers, chart.timeType]).toEqual([
    '坎',
    [0, 0, 0],
    '数字',
  ]);
  // 天盘: yin, yin, yang from the top is 震, wood, which 赤口's metal overcomes. So each palace
  // shows what it overcomes.
  expect(chart.sanGongJuXiang.tianPan).toEqual({ liuShen: ['大安', '留/空', '大安'], baGua: '震' });
});

test('casts a 道家 chart from numbers that are too long to be added exactly', () => {
  const { MAX_SAFE_INTEGER: long } = Number; // 1 modulo six
  const chart = castDaojiaXiaoliuren({
    method: 'number',
    originalNumbers: [long, long, long],
    qiGuaTime,
  });
  expect([chart.tianGong, chart.diGong, chart.renGong]).toEqual(['大安', '大安', '大安']);
});

/** The comments give month, day and hour, or hour, quarter and minute. */
test.each<[string, '月日时' | '时刻分', string]>([
  ['2024-02-10 00:30', '月日时', '大安 大安 大安 子时'], // 1, 1, 1
  ['2024-02-10 23:30', '月日时', '大安 大安 大安 子时'], // the date changes at midnight
  ['2025-07-25 10:00', '月日时', '空亡 空亡 小吉 巳时'], // leap month six counts as -6, 1, 6
  ['2024-02-29 12:00', '月日时', '大安 留连 留连 午时'], // 1, 20, 7
  ['2024-02-10 10:59', '时刻分', '空亡 空亡 大安 巳时'], // 6, 7, 14
  ['2024-02-10 23:00', '时刻分', '大安 大安 大安 子时'], // 1, 0, 0 count as 1, 1, 1
])('casts a 道家 chart at %s by %s: %s', (moment, timeType, names) => {
  const chart = castDaojiaXiaoliuren({
    method: 'time',
    timeType,
    qiGuaTime: LocalDateTime.parse(moment),
  });
  expect([chart.tianGong, chart.diGong, chart.renGong, chart.shiChen].join(' ')).toBe(names);
});

test('casts 江氏 charts of day five and of number three at 辰', () => {
  const chart = castJiangshiXiaoliuren({ method: 'time', timeType: '日时', qiGuaTime });
  expect([chart.firstKe, chart.secondKe, chart.selfDiZhi]).toEqual(['小吉', '速喜', '辰']);
  expect(chart.timeInfo).toMatchObject({
    lunarDate: '三月初五',
    ganZhiDay: '丁未',
    xuanKong: '寅卯',
  });
  expect(JSON.parse(JSON.stringify(chart))).toEqual(chart);

  const { palaces } = castJiangshiXiaoliuren({ method: 'number', originalNumbers: [3], qiGuaTime });
  const texts = Object.values(palaces).map(
    (p) => p.liuShen + p.diZhi + p.liuQin + p.selfLiuQin + p.shenSha + p.liuXing,
  );
  expect(texts).toEqual([
    '大安辰自身官鬼勾陈水星',
    '留连午父母白虎天空',
    '速喜申子孙玄武木星',
    '赤口戌兄弟腾蛇火星',
    '小吉子妻财青龙土星',
    '空亡寅官鬼朱雀金星',
  ]);
});

/** The relatives of the other five branches of a 江氏 chart, by the branch of the hour. */
const RELATIVES = [
  '子 寅子孙 辰兄弟 午妻财 申父母 戌官鬼',
  '丑 卯官鬼 巳父母 未兄弟 酉子孙 亥妻财',
  '寅 辰兄弟 午子孙 申官鬼 戌妻财 子父母',
  '卯 巳子孙 未兄弟 酉官鬼 亥父母 丑妻财',
  '辰 午父母 申子孙 戌兄弟 子妻财 寅官鬼',
  '巳 未兄弟 酉妻财 亥官鬼 丑子孙 卯父母',
  '午 申妻财 戌兄弟 子官鬼 寅父母 辰子孙',
  '未 酉子孙 亥妻财 丑兄弟 卯官鬼 巳父母',
  '申 戌兄弟 子子孙 寅妻财 辰父母 午官鬼',
  '酉 亥子孙 丑兄弟 卯妻财 巳官鬼 未父母',
  '戌 子妻财 寅官鬼 辰兄弟 午父母 申子孙',
  '亥 丑兄弟 卯子孙 巳妻财 未官鬼 酉父母',
];

test('finds the relatives of a 江氏 chart at every hour', () => {
  const found = RELATIVES.map((_, i) => {
    const moment = LocalDateTime.of(2024, 4, 13, i * 2);
    const { palaces, secondKe } = castJiangshiXiaoliuren({
      method: 'number',
      originalNumbers: [1],
      qiGuaTime: moment,
    });
    const entries = Object.values(palaces);
    const self = entries.findIndex(({ liuShen }) => liuShen === secondKe);
    const others = [...entries.slice(self + 1), ...entries.slice(0, self)];
    return [entries[self].diZhi, ...others.map(({ diZhi, liuQin }) => diZhi + liuQin)].join(' ');
  });
  expect(found).toEqual(RELATIVES);
});

test.each<[Partial<JiangshiRequest>, string]>([
  // 8 and 12
  [
    { method: 'time', timeType: '时刻', qiGuaTime: LocalDateTime.of(2024, 2, 29, 14, 59) },
    '留连 大安 亥',
  ],
  [{ method: 'number', originalNumbers: [0] }, '空亡 赤口 辰'], // 6, 5
  [{ method: 'number', originalNumbers: [13] }, '大安 小吉 辰'], // 1, 5
])('casts a 江氏 chart by %o: %s', (request, names) => {
  const chart = castJiangshiXiaoliuren({ qiGuaTime, ...request } as JiangshiRequest);
  expect([chart.firstKe, chart.secondKe, chart.selfDiZhi].join(' ')).toBe(names);
});

test.each([
  [{ method: 'time', timeType: '日时' }, '日时'],
  [{ method: 'coins' }, 'coins'],
  [{ method: 'number', originalNumbers: [1, 2] }, 'originalNumbers'],
  [{ method: 'number', originalNumbers: [1, 2, 2 ** 53] }, 'originalNumbers'],
  [{ method: 'number' }, 'originalNumbers'],
])('rejects %o', (request, message) => {
  expect(() => castDaojiaXiaoliuren({ qiGuaTime, ...request } as DaojiaRequest)).toThrow(message);
});
