import { expect, test } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { type ChartParams, ChartRecord } from '../records/chart_record';
import { ShuShuType } from '../records/shu_shu_type';
import { castLiuyao, type LiuyaoRequest } from './engine/cast';
import { liuyaoParams, readLiuyaoRequest } from './record';

const dateTime = LocalDateTime.parse('2025-02-02 18:00');

const recordOf = (paiPanParams: ChartParams) =>
  new ChartRecord({
    shuShuType: ShuShuType.liuYao,
    qiGuaTime: dateTime,
    guaZhu: '李明',
    paiPanParams,
  });

test.each<[string, ChartParams, string]>([
  ['lines', { mainGua: [1, 1, 1, 1, 1, 1], dongYao: [5, 2] }, '乾为天 离为火 5,2 时间起卦'],
  [
    'positions that no line has',
    { mainGua: [1, 1, 1, 1, 1, 1], dongYao: [0, 1, 7] },
    '乾为天 天风姤 1 时间起卦',
  ],
  ['no moving line', { mainGua: [0, 0, 0, 1, 1, 1], dongYao: [] }, '天地否   时间起卦'],
  [
    'a whole chart',
    {
      qiGuaMethod: '数字起卦(12)',
      _legacy_full_data: { zhuGua: { Name: '火风鼎' }, dongYao: [6] },
    },
    '火风鼎 雷风恒 6 数字起卦(12)',
  ],
  [
    'a whole chart of the first form',
    { zhuGua: { Name: '火风鼎' }, dongYao: [6] },
    '火风鼎 雷风恒 6 时间起卦',
  ],
  ['a time only', { qiGuaTime: '2025-01-16T16:00:00.000' }, '泽火革 泽山咸 1 时间起卦'],
])('reads a record with %s', (_, params, expected) => {
  const chart = castLiuyao(readLiuyaoRequest(recordOf(params)));
  expect(
    `${chart.zhuGua.Name} ${chart.bianGua?.Name ?? ''} ${chart.dongYao} ${chart.qiGuaMethod}`,
  ).toBe(expected);
  expect(chart.guestInfo).toBe('李明');
});

test.each([
  { zhuGua: { Name: '天天天' }, dongYao: [1] },
  { _legacy_full_data: { zhuGua: { Name: '乾为天' } } },
  { mainGua: [1, 1, 1], dongYao: [1] },
])('rejects a record with %o', (params) => {
  expect(() => readLiuyaoRequest(recordOf(params))).toThrow('参数不完整');
});

test.each<Partial<LiuyaoRequest>>([
  { method: '指定', lines: [1, 0, 0, 1, 0, 1], dongYao: [5, 2] },
  { method: '摇卦', throws: [9, 8, 7, 6, 7, 8] },
  { method: '时间', questionData: '求财' },
  { method: '数字', numberText: '0012', guestInfo: '王芳' },
])('restores %o from its stored params and stores the same again', (request) => {
  const chart = castLiuyao({ dateTime, ...request } as LiuyaoRequest);
  const params = JSON.parse(JSON.stringify(liuyaoParams(chart)));
  const restored = castLiuyao(
    readLiuyaoRequest(new ChartRecord({ ...recordOf(params), guaZhu: undefined })),
  );
  expect(restored).toEqual(chart);
  expect(JSON.stringify(liuyaoParams(restored))).toBe(JSON.stringify(params));
});
