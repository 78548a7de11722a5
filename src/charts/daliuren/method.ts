import { chartMethod } from '../frame/chart_method';
import { ShuShuType } from '../records/shu_shu_type';
import { daliurenPrompt } from './ai_prompt';
import { DaliurenChartView } from './chart_view';
import { castDaliuren } from './engine/cast';
import type { DaliurenChart } from './engine/chart_data';
import { type DaliurenRequest, daliurenParams, readDaliurenRequest } from './engine/request';
import { DaliurenInputPage } from './input_page';
import { DALIUREN_SETTINGS } from './settings';

export const daliurenMethod = chartMethod({
  kind: ShuShuType.daLiuRen,
  title: '大六壬',
  InputPage: DaliurenInputPage,
  cast: castDaliuren,
  createState: (request: DaliurenRequest, chart: DaliurenChart) => ({ request, chart }),
  ChartView: DaliurenChartView,
  momentOf: ({ request }) => request.divineTime,
  aiPrompt: daliurenPrompt,

  toRecord({ request }) {
    const { characterName: owner, question: matter, divineTime: time } = request;
    return { owner, matter, time, params: { ...daliurenParams(request) } };
  },
  fromRecord({ guaZhu, qiGuaShiXiang, qiGuaTime, paiPanParams }) {
    const known = { characterName: guaZhu, question: qiGuaShiXiang, divineTime: qiGuaTime.toIso() };
    return { input: readDaliurenRequest({ ...known, ...paiPanParams }) };
  },

  settings: DALIUREN_SETTINGS,
  texts: { saved: '保存成功' },
});
