import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { LocalDateTime } from '../calendar_core/core/local_date_time';
import { trueSolarTime } from '../calendar_core/solar_calc/true_solar_time';
import { bazhaiMethod } from './bazhai/method';
import type { ChartMethod } from './chart_page/chart_method';
import { DisplaySettings } from './chart_page/display_settings';
import { daliurenMethod } from './daliuren/method';
import { liuyaoMethod } from './liuyao/method';
import { meihuaMethod } from './meihua/method';
import { qimenMethod } from './qimen/method';
import { type ChartParams, ChartRecord } from './records/chart_record';
import { daojiaMethod, jiangshiMethod } from './xiaoliuren/method';
import { xuankongMethod } from './xuankong/method';

vi.mock('../app/ui/use_layout', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  ...{ useLayout: () => 'phone', useWindowWidth: () => 390 },
}));

/** Renders a saved chart without a browser, and returns its texts. */
function textOf(method: ChartMethod, qiGuaTime: LocalDateTime, paiPanParams: ChartParams = {}) {
  const settings = new DisplaySettings(method.settings ?? [], false);
  const record = new ChartRecord({ shuShuType: method.kind, qiGuaTime, paiPanParams });
  const state = method.createState(method.fromRecord(record), settings);
  const view = createElement(method.ChartView, { state, settings, layout: 'phone', drawing: 0 });
  return renderToStaticMarkup(view)
    .replace(/<[^>]+>/g, ' ')
    .replace(/\s+/g, ' ');
}

test.each<[string, ChartMethod, string, ChartParams?]>([
  ['梅花易数', meihuaMethod, '乙未', { qiGuaMethod: '时间' }],
  ['玄空飞星', xuankongMethod, '乙未'],
  ['八宅', bazhaiMethod, '乙未'],
  ['六爻', liuyaoMethod, '丙申'],
  ['大六壬', daliurenMethod, '丙申'],
  ['奇门遁甲', qimenMethod, '丙申'],
  ['道家小六壬', daojiaMethod, '丙申', { method: 'time', timeType: '月日时' }],
  ['江氏小六壬', jiangshiMethod, '丙申', { method: 'time', timeType: '日时' }],
])('%s shows the day pillar by its own rule in the hour before midnight', (_, method, day, params) => {
  const pillars = `乙巳 癸未 ${day} 戊子`;
  expect(textOf(method, LocalDateTime.parse('2025-07-25 23:30'), params)).toContain(
    `2025 7 / 25 23:30 闰六月初一 ${pillars.replace(/(..) (..) (..) (..)/, '$1年 $2月 $3日 $4时')} ${pillars} 甲午旬 辰巳空`,
  );
});

test('shows true solar time as such', () => {
  const time = trueSolarTime(LocalDateTime.parse('2025-07-26 01:30'), 87.6);
  expect(textOf(liuyaoMethod, time)).toContain('2025 7 / 25 真太阳时 23:13 闰六月初一');
});
