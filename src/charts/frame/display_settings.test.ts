import { expect, test } from 'vitest';
import { PreferenceStore } from '../../app/stores/preferences';
import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { BaziChartState } from '../bazi/chart_state';
import { BAZI_SETTINGS } from '../bazi/settings';
import { ownerOfRecord } from '../forms/chart_owner';
import { ChartRecord } from '../records/chart_records';
import { ShuShuType } from '../records/shu_shu_type';
import { DisplaySettings } from './display_settings';

test('a published chart goes by the rules of its author, until its reader chooses others', async () => {
  const [author, reader] = [0, 1].map(() => new DisplaySettings(BAZI_SETTINGS, true, new PreferenceStore()));
  author.set('bazi_zishi_mode', 'early');
  const qiGuaTime = LocalDateTime.parse('2000-01-01 23:30');
  const record = new ChartRecord({ shuShuType: ShuShuType.siZhuBaZi, qiGuaTime, paiPanParams: { gender: '男' } });
  const published = ChartRecord.fromJson(JSON.parse(JSON.stringify(author.withRules(record).toJson())));

  const dayOf = (settings: DisplaySettings) =>
    new BaziChartState(ownerOfRecord(published), settings).chart.pillars.dayPillar.name;
  expect([author, reader].map(dayOf)).toEqual(['戊午', '己未']);
  reader.followRulesOf(published);
  expect(dayOf(reader)).toBe('戊午');
  reader.set('bazi_zishi_mode', 'late');
  expect(dayOf(reader)).toBe('己未');
});
