import { isObject } from '../../app/json';
import { CastingError } from '../casting/casting_error';
import { hexagramNamed, hexagrams, type Lines, parseLines } from '../casting/hexagrams';
import type { ChartParams, ChartRecord } from '../records/chart_record';
import { RecordParams } from '../records/record_params';
import type { LiuyaoRequest } from './engine/cast';
import type { LiuyaoChartData } from './engine/chart_data';

/** Returns the params: only the lines if the user set or threw them, otherwise the whole chart. */
export function liuyaoParams(chart: LiuyaoChartData): ChartParams {
  const { guestInfo, questionData, qiGuaTime, qiGuaMethod, zhuGua, dongYao } = chart;
  const cast = /指定|摇卦/.test(qiGuaMethod ?? '')
    ? { mainGua: hexagramNamed(zhuGua.Name).lines, dongYao }
    : { _legacy_full_data: chart };
  return { guestInfo, questionData, qiGuaTime, qiGuaMethod, ...cast };
}

/** Returns the request that recasts a stored chart. */
export function readLiuyaoRequest(record: ChartRecord): LiuyaoRequest {
  const params = new RecordParams(record);
  return {
    ...castOf(record.paiPanParams),
    dateTime: params.time('qiGuaTime'),
    guestInfo: params.text('guestInfo') || record.guaZhu,
    questionData: params.text('questionData') || record.qiGuaShiXiang,
    qiGuaMethod: params.text('qiGuaMethod') || '时间起卦',
  };
}

function castOf(params: ChartParams) {
  const { zhuGua, mainGua, dongYao, _legacy_full_data: chart } = params;
  if (isObject(zhuGua)) return castOfLines(linesNamed(zhuGua.Name), dongYao);
  if (mainGua != null && dongYao != null) return castOfLines(parseLines(mainGua), dongYao);
  if (isObject(chart)) {
    return castOfLines(isObject(chart.zhuGua) && linesNamed(chart.zhuGua.Name), chart.dongYao);
  }
  return { method: '时间' } as const;
}

function castOfLines(lines: Lines | false | undefined, dongYao: unknown) {
  if (!lines || !Array.isArray(dongYao)) throw new CastingError('参数不完整', 'error');
  return {
    method: '指定',
    lines,
    dongYao: dongYao.filter((position) => POSITIONS.includes(position)),
  } as const;
}

const POSITIONS: unknown[] = [1, 2, 3, 4, 5, 6];

const linesNamed = (name: unknown) => hexagrams.find((hexagram) => hexagram.name === name)?.lines;
