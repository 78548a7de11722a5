import { methodOf } from '../methods';
import type { ChartRecord } from './chart_records';
import { RecordParams } from './record_params';
import { ShuShuType } from './shu_shu_type';

/** How a saved chart was cast, in a few short texts. */
export function recordSummary(record: ChartRecord): string[] {
  const { summary } = methodOf(record.shuShuType);
  const isBySun = record.qiGuaTime.isBySun || record.paiPanParams.useTrueSolarTime === true;
  const texts = [...summary(new RecordParams(record)), isBySun && '真太阳时'].flatMap((text) => text || []);
  return texts.length ? texts : ['查看详情'];
}

const BIRTH_CHARTS = [ShuShuType.siZhuBaZi, ShuShuType.ziWeiDouShu, ShuShuType.qiZhengSiYu];

/** The matter asked. The chart of a birth has none: it is known by its owner, or by the time that stands beside it. */
export function recordTitle({ qiGuaShiXiang, guaZhu, shuShuType }: ChartRecord): string {
  if (qiGuaShiXiang) return qiGuaShiXiang;
  const isBirth = BIRTH_CHARTS.includes(shuShuType);
  if (guaZhu && !(isBirth && guaZhu === '未设置')) return guaZhu;
  return isBirth ? '未命名' : '未设置起卦事项';
}
