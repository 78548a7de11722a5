import { initialQimenOptions, qimenMethodTexts } from '../qimen/engine/options';
import { xuankongPeriodTexts } from '../xuankong/engine/options';
import type { ChartRecord } from './chart_records';
import { ShuShuType } from './shu_shu_type';

const XIAOLIUREN_METHODS: Record<string, string> = { time: '时间起卦', manual: '手动起卦', number: '数字起卦' };

/** How a saved chart was cast, in a few short texts. */
export function recordSummary(record: ChartRecord): string[] {
  const texts = (SUMMARIES.get(record.shuShuType)?.(new Params(record)) ?? []).filter((text) => text !== undefined);
  return texts.length > 0 ? texts : ['查看详情'];
}

export const matterOrDefault = ({ qiGuaShiXiang }: ChartRecord) => qiGuaShiXiang || '未设置起卦事项';

/** Reads the parameters of a record; values of an unexpected kind are left out. */
class Params {
  constructor(readonly record: ChartRecord) {}

  text(key: string): string | undefined {
    const value = this.record.paiPanParams[key];
    return typeof value === 'string' ? value : undefined;
  }

  filled = (key: string) => this.text(key) || undefined;

  year(key: string) {
    const value = this.record.paiPanParams[key];
    return typeof value === 'number' ? `${value}年` : undefined;
  }

  get trueSolarTime() {
    return this.record.paiPanParams.useTrueSolarTime === true ? '真太阳时' : undefined;
  }
}

type Summary = (params: Params) => (string | undefined)[];

const casting: Summary = (params) => [params.text('qiGuaMethod')];
const person: Summary = (params) => [params.text('gender'), params.record.guaZhu || undefined, params.trueSolarTime];
const xiaoliuren =
  (school: string): Summary =>
  (params) => {
    const method = params.text('method');
    return [method && (XIAOLIUREN_METHODS[method] ?? method), params.text('timeType'), school];
  };

const SUMMARIES = new Map<ShuShuType, Summary>([
  [ShuShuType.meiHuaYiShu, casting],
  [ShuShuType.liuYao, casting],
  [ShuShuType.daLiuRen, daliuren],
  [ShuShuType.qiMenDunJia, qimen],
  [ShuShuType.siZhuBaZi, (params) => [params.text('gender'), params.trueSolarTime]],
  [ShuShuType.ziWeiDouShu, person],
  [ShuShuType.qiZhengSiYu, person],
  [ShuShuType.xuanKongFeiXing, xuankong],
  [ShuShuType.daoJiaXiaoLiuRen, xiaoliuren('道家')],
  [ShuShuType.jiangShiXiaoLiuRen, xiaoliuren('江氏')],
  [ShuShuType.baZhai, bazhai],
]);

function daliuren(params: Params) {
  const methods = ['selectedGender', 'changeMethod', 'nobleMethod', 'nobleType', 'harmMethod'];
  const activeTime = params.filled('activeTime');
  return [params.year('selectedYear'), ...methods.map((key) => params.text(key)), activeTime && `活时(${activeTime})`];
}

function qimen(params: Params) {
  const keys = Object.keys(initialQimenOptions);
  return qimenMethodTexts(Object.fromEntries(keys.map((key) => [key, params.text(key)])));
}

/** The name of one of the nine periods of the three eras; another number counts as the ninth. */
const periodText = (period: number) => xuankongPeriodTexts[period - 1] ?? xuankongPeriodTexts[8];

function xuankong(params: Params) {
  const period = params.record.paiPanParams.sanYuanJiuYun;
  return [
    typeof period === 'number' ? periodText(period) : undefined,
    params.text('shanXiang'),
    params.text('paipanType'),
    params.filled('shuiKou'),
  ];
}

function bazhai(params: Params) {
  const [type, group] = [params.text('houseType'), params.filled('houseGroup')];
  const house = type && group ? `${type}(${group})` : type;
  return [params.text('orientation'), house, params.text('gender'), params.year('year')];
}
