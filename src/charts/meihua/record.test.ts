import { expect, test } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { type ChartParams, ChartRecord } from '../records/chart_record';
import { ShuShuType } from '../records/shu_shu_type';
import { castMeihua, type MeihuaRequest } from './engine/cast';
import { meihuaParams, readMeihuaRequest } from './record';

const qiGuaTime = LocalDateTime.parse('2025-01-16 16:00');

const recordOf = (paiPanParams: ChartParams) =>
  new ChartRecord({ shuShuType: ShuShuType.meiHuaYiShu, qiGuaTime, paiPanParams });

const wholeChart = {
  guaList: [{ yao: [0, 0, 1, 1, 0, 1] }],
  dongYaoPosition: 1,
  lunarDate: '三月初三',
};

test.each<[string, ChartParams, string]>([
  [
    'lines',
    { qiGuaMethod: '指定起卦', mainGua: [0, 0, 1, 1, 0, 1], dongYaoPosition: 1 },
    '火山旅 离为火 指定起卦',
  ],
  [
    'a whole chart',
    { qiGuaMethod: '数字', _legacy_full_data: wholeChart },
    '火山旅 离为火 数字起卦',
  ],
  [
    'a whole chart of the first form',
    { qiGuaMethod: '指定起卦', ...wholeChart },
    '火山旅 离为火 指定起卦',
  ],
  ['a time only', { guaZhu: '请选择卦主信息', qiGuaMethod: '时间' }, '泽火革 泽山咸 农历起卦'],
])('reads a record with %s', (_, params, expected) => {
  const chart = castMeihua(readMeihuaRequest(recordOf(params)));
  expect(`${chart.guaList[0].name} ${chart.guaList[2].name} ${chart.qiGuaMethod}`).toBe(expected);
  expect(chart.guaZhu).toBe('');
});

test('rejects a record from which no hexagram can be restored', () => {
  const params = { qiGuaMethod: '数字起卦(12)', _legacy_full_data: { guaList: [] } };
  expect(() => readMeihuaRequest(recordOf(params))).toThrow('无法恢复数据');
});

test.each<Partial<MeihuaRequest>>([
  { method: '指定', lines: [1, 0, 0, 1, 0, 1], movingLine: 5 },
  { method: '时间', qiGuaShiXiang: '求财' },
  { method: '数字', numberText: '2024', hourCounts: true, guaZhu: '王芳' },
])('restores %o from its stored params and stores the same again', (request) => {
  const chart = castMeihua({ qiGuaTime, ...request } as MeihuaRequest);
  const params = JSON.parse(JSON.stringify(meihuaParams(chart)));
  const restored = castMeihua(readMeihuaRequest(recordOf(params)));
  expect(restored).toEqual(chart);
  expect(JSON.stringify(meihuaParams(restored))).toBe(JSON.stringify(params));
});
