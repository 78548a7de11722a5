import { isObject } from '../../app/json';
import { CastingError } from '../casting/casting_error';
import { parseLines } from '../casting/hexagrams';
import type { ChartParams, ChartRecord } from '../records/chart_record';
import { RecordParams } from '../records/record_params';
import type { MeihuaPromptContext, MeihuaRequest } from './engine/cast';

/** Returns the params to store: only the lines if the user set them, otherwise the whole chart. */
export function meihuaParams(chart: MeihuaPromptContext): ChartParams {
  const { guaZhu, qiGuaMethod, qiGuaShiXiang, qiGuaTime, guaList, dongYaoPosition } = chart;
  const cast = qiGuaMethod.includes('指定')
    ? { mainGua: guaList[0].yao, dongYaoPosition }
    : { _legacy_full_data: chart };
  return { guaZhu, qiGuaMethod, qiGuaShiXiang, qiGuaTime, ...cast };
}

/** Labels in the oldest records. */
const LEGACY_LABELS = new Map([
  ['指定', '指定起卦'],
  ['时间', '农历起卦'],
  ['数字', '数字起卦'],
]);
/** Placeholders that the oldest records store if no owner was entered. */
const OWNER_PLACEHOLDERS = ['请选择卦主信息', '未设置'];

/** Returns the request that recasts a stored chart. */
export function readMeihuaRequest(record: ChartRecord): MeihuaRequest {
  const params = new RecordParams(record);
  const label = params.text('qiGuaMethod') || undefined;
  const owner = params.text('guaZhu') || record.guaZhu;
  return {
    ...castOf(record.paiPanParams, label),
    qiGuaTime: params.time('qiGuaTime'),
    guaZhu: owner && OWNER_PLACEHOLDERS.includes(owner) ? undefined : owner,
    qiGuaShiXiang: params.text('qiGuaShiXiang') || record.qiGuaShiXiang,
    qiGuaMethod: label && (LEGACY_LABELS.get(label) ?? label),
  };
}

function castOf(params: ChartParams, label = '') {
  const { mainGua, dongYaoPosition, _legacy_full_data: chart } = params;
  const cast = castOfChart(params) ?? castOfChart(chart) ?? castOfLines(mainGua, dongYaoPosition);
  if (cast) return cast;
  if (/时间|农历/.test(label)) return { method: '时间' } as const;
  throw new CastingError('无法恢复数据', 'error');
}

function castOfChart(chart: unknown) {
  if (!isObject(chart) || !Array.isArray(chart.guaList) || !isObject(chart.guaList[0])) {
    return undefined;
  }
  return castOfLines(chart.guaList[0].yao, chart.dongYaoPosition);
}

function castOfLines(yao: unknown, movingLine: unknown) {
  const lines = parseLines(yao);
  return lines && typeof movingLine === 'number'
    ? ({ method: '指定', lines, movingLine } as const)
    : undefined;
}
