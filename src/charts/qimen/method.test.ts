import { expect, test } from 'vitest';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { ChartRecord } from '../records/chart_record';
import { ShuShuType } from '../records/shu_shu_type';
import { castQimen } from './engine/cast';
import type { QimenRequest } from './engine/options';
import { qimenMethod } from './method';

const reopen = (paiPanParams: Record<string, unknown>) => {
  const qiGuaTime = LocalDateTime.parse('2024-12-26 12:00');
  const record = new ChartRecord({ shuShuType: ShuShuType.qiMenDunJia, qiGuaTime, paiPanParams });
  return castQimen(qimenMethod.fromRecord(record) as QimenRequest);
};

test('opens records of all versions and names an unknown option', () => {
  expect(reopen({})).toMatchObject({
    school: '时家奇门',
    juShu: 1,
    divineTime: '2024-12-26T12:00:00.000',
  });
  expect(reopen({ definitionMethod: '自选局数' })).toMatchObject({
    definitionMethod: '拆补法',
    juShu: 1,
  });
  expect(reopen({ divineTime: '2025-07-25T10:00:00.000', anGanMethod: '值符宫起' })).toMatchObject({
    divineTime: '2025-07-25T10:00:00.000',
    yinYangDun: '阴遁',
  });
  expect(() => reopen({ school: '刻家奇门' })).toThrow('无法识别的时间范围：刻家奇门');
});
