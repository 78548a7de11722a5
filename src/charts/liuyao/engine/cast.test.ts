import { expect, test } from 'vitest';
import { LocalDateTime } from '../../../calendar_core/core/local_date_time';
import { castLiuyao, type LiuyaoRequest } from './cast';

const dateTime = LocalDateTime.parse('2025-02-02 18:00');

test('casts 火风鼎 with its top line moving on a 壬寅 day', () => {
  const chart = castLiuyao({
    method: '指定',
    dateTime,
    lines: [0, 1, 1, 1, 0, 1],
    dongYao: [6],
    questionData: '求财',
  });
  expect([chart.zhuGua.Name, chart.bianGua!.Name, chart.xunKong]).toEqual([
    '火风鼎',
    '雷风恒',
    '甲午旬 辰巳空',
  ]);
  expect(chart.liuShen).toEqual({ 1: '玄', 2: '龙', 3: '雀', 4: '勾', 5: '蛇', 6: '虎' });
  const changed = chart.bianGua!.Yao;
  expect(changed.map((line) => line.LiuQin).join(' ')).toBe('子孙 官鬼 妻财 兄弟 妻财 子孙');
  expect(changed[5].FuShen1).toEqual([
    { LiuQin: '妻财', TianGan: '庚', DiZhi: '戌', NaYin: '钗钏金' },
  ]);
  expect(chart).toMatchObject({
    qiGuaTime: '2025-02-02T18:00:00.000',
    qiGuaMethod: '指定起卦',
    questionData: '求财',
  });
  expect(JSON.parse(JSON.stringify(chart))).toEqual(chart);
});

test.each<[string, Partial<LiuyaoRequest>, string, string | undefined, number[], string]>([
  [
    'coins',
    { method: '摇卦', throws: [9, 9, 9, 9, 9, 9] },
    '乾为天',
    '坤为地',
    [1, 2, 3, 4, 5, 6],
    '在线摇卦',
  ],
  [
    'coins at rest',
    { method: '摇卦', throws: [7, 8, 7, 8, 7, 8] },
    '水火既济',
    undefined,
    [],
    '在线摇卦',
  ],
  ['time', { method: '时间' }, '雷水解', '地水师', [4], '农历起卦'], // 巳年正月初五酉时: 12 and 22
  ['number', { method: '数字', numberText: '12345' }, '火雷噬嗑', '火地晋', [1], '数字起卦(12345)'],
  [
    'lines',
    { method: '指定', lines: [1, 1, 1, 0, 0, 0], dongYao: [5, 2] },
    '地天泰',
    '水火既济',
    [5, 2],
    '指定起卦',
  ],
])('casts by %s', (_, request, main, changed, dongYao, label) => {
  const chart = castLiuyao({ dateTime, ...request } as LiuyaoRequest);
  expect([chart.zhuGua.Name, chart.bianGua?.Name, chart.dongYao, chart.qiGuaMethod]).toEqual([
    main,
    changed,
    dongYao,
    label,
  ]);
});

test.each([
  ['2025-02-03 22:59', '甲午旬 辰巳空', '玄'],
  ['2025-02-03 23:30', '甲辰旬 寅卯空', '龙'],
])('changes the day at 23:00: %s has %s', (moment, xunKong, firstSpirit) => {
  const chart = castLiuyao({ method: '时间', dateTime: LocalDateTime.parse(moment) });
  expect([chart.xunKong, chart.liuShen[1]]).toEqual([xunKong, firstSpirit]);
});

test.each([
  [{ method: '时间' }, 'dateTime'],
  [{ method: '龟卜', dateTime }, '龟卜'],
  [{ method: '指定', dateTime, lines: [1, 1, 1, 1, 1], dongYao: [] }, '1,1,1,1,1'],
  [{ method: '指定', dateTime, lines: [1, 1, 1, 1, 1, 1] }, 'dongYao'],
  [{ method: '指定', dateTime, lines: [1, 1, 1, 1, 1, 1], dongYao: [7] }, 'dongYao'],
  [{ method: '摇卦', dateTime, throws: [7, 8, 9] }, '摇卦未完成'],
  [{ method: '数字', dateTime }, '请填写数字'],
])('rejects %o', (request, message) => {
  expect(() => castLiuyao(request as LiuyaoRequest)).toThrow(message);
});
