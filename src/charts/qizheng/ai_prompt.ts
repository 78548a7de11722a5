import { fact, promptText, promptTime, recordLines, shownMoment, subFact, timeFact } from '../frame/ai_prompt';
import type { ChartRecord } from '../records/chart_records';
import type { QizhengChartState } from './chart_state';
import type { QizhengChartModel } from './engine/model';
import { pillarsText } from './engine/pillar_notes';
import { systemName } from './engine/settings';
import type { MomentSky } from './engine/sky';
import { BODIES, branchAt, branchIndex } from './engine/tables';
import { lifeAndBody, motionName } from './tab_positions';
import { PALACE_NAMES } from './wheel/palace_rings';

const INSTRUCTIONS =
  '你是七政四余星命术士，基于出生时间与地点排布星盘，结合命度、身度、大限行运解读命运，语言专业且易懂。';

export function qizhengPrompt(state: QizhengChartState, record: ChartRecord) {
  const flowMoment = shownMoment(record);
  if (flowMoment) state.setFlow(flowMoment);
  const { chart, result, owner, settings } = state;
  const { bazi, gong, Xsnfl, zhu, huayao2, xingge, dayun } = chart;
  return promptText(INSTRUCTIONS, [
    ...recordLines(record),
    fact('四柱所用时间', pillarTimeText(result.model.birth, owner.useTrueSolarTime)),
    fact('四柱', pillarsText(bazi)),
    fact('盘制', systemName(settings).join(' ')),
    ...lifeAndBody(chart).map(([name, place]) => fact(name, place)),
    '- 星曜位置（宿度、宫度、行度、庙旺）：',
    ...bodyLines(gong, Xsnfl.xingL, huayao2, zhu.dianyuan),
    fact('喜格', xingge.xi.join('、')),
    fact('忌格', xingge.ji.join('、')),
    '- 大限：',
    ...limitLines(result.model),
    '- 大运：',
    ...dayun.dayun.slice(0, 9).map(({ nian, sui, ganzhi }) => `  - ${ganzhi}（${nian}年，${sui}岁）`),
    ...(state.flow ? flowLines(state) : []),
  ]);
}

type Texts = readonly (readonly string[])[];

const bodyLines = (places: Texts, motions: readonly number[], labels: Texts, marks?: Texts) =>
  BODIES.map((body, i) => {
    const [mansion, mansionDegree, palace, palaceDegree] = places[i];
    const state = [motionName(motions, i), ...(marks?.[i] ?? [])].filter(Boolean).join('、');
    const place = `${mansion}${mansionDegree}° ${palace}${palaceDegree}°`;
    return subFact(body, place + (state && `（${state}）`) + (labels[i].length ? ` 化曜:${labels[i].join('、')}` : ''));
  });

/** 流年 as it is looked at beside the birth. */
function flowLines({ chart, result, secondMoment }: QizhengChartState) {
  const { limitMansion, minorLimit, monthLimit } = result.model.limits;
  return [
    timeFact('流年时间', secondMoment),
    fact('流年四柱', pillarsText(chart.lnbazi)),
    fact('流年行限', `大限${limitMansion.join('')}，小限${minorLimit}，月限${monthLimit}`),
    '- 流年星曜位置（宿度、宫度、行度）：',
    ...bodyLines(chart.lngong, chart.Xsnfln.xingL, chart.huayao3),
  ];
}

/** The limits lead on from 命宫, against the order in which the palaces are named. */
const limitLines = ({ life, limits }: QizhengChartModel) =>
  limits.starts.map((year, place) => {
    const branch = branchAt(branchIndex(life.palace) + place);
    return `  - ${PALACE_NAMES.at(-place)}${branch}（${Math.trunc(year)}年起）`;
  });

/** Where the pillars go by another time than the clock showed, which the record names. */
function pillarTimeText({ moment, standardTime, pillarTime }: MomentSky, bySun: boolean) {
  const changes = [!standardTime.equals(moment) && '已减去夏令时的一小时', bySun && '真太阳时'].filter(Boolean);
  return changes.length === 0 ? undefined : `${promptTime(pillarTime)}（${changes.join('，')}）`;
}
