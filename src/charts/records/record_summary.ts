import { bazhaiSummary } from '../bazhai/summary';
import { baziSummary } from '../bazi/summary';
import { daliurenSummary } from '../daliuren/summary';
import { liuyaoSummary } from '../liuyao/summary';
import { meihuaSummary } from '../meihua/summary';
import { qimenSummary } from '../qimen/summary';
import { qizhengSummary } from '../qizheng/summary';
import { daojiaSummary, jiangshiSummary } from '../xiaoliuren/summary';
import { xuankongSummary } from '../xuankong/summary';
import { ziweiSummary } from '../ziwei/summary';
import type { ChartRecord } from './chart_records';
import { RecordParams, type RecordSummary } from './record_params';
import { ShuShuType } from './shu_shu_type';

/** Each stands in the folder of its method and needs no engine, so that cards show at once. */
const SUMMARIES = new Map<ShuShuType, RecordSummary>([
  [ShuShuType.meiHuaYiShu, meihuaSummary],
  [ShuShuType.liuYao, liuyaoSummary],
  [ShuShuType.daLiuRen, daliurenSummary],
  [ShuShuType.qiMenDunJia, qimenSummary],
  [ShuShuType.siZhuBaZi, baziSummary],
  [ShuShuType.ziWeiDouShu, ziweiSummary],
  [ShuShuType.qiZhengSiYu, qizhengSummary],
  [ShuShuType.xuanKongFeiXing, xuankongSummary],
  [ShuShuType.daoJiaXiaoLiuRen, daojiaSummary],
  [ShuShuType.jiangShiXiaoLiuRen, jiangshiSummary],
  [ShuShuType.baZhai, bazhaiSummary],
]);

/** How a saved chart was cast, in a few short texts. */
export function recordSummary(record: ChartRecord): string[] {
  const texts = SUMMARIES.get(record.shuShuType)?.(new RecordParams(record)).filter((text) => !!text) as string[];
  return texts?.length ? texts : ['查看详情'];
}

const BIRTH_CHARTS = [ShuShuType.siZhuBaZi, ShuShuType.ziWeiDouShu, ShuShuType.qiZhengSiYu];

/** The matter asked. The chart of a birth has none: it is known by its owner, or by the time that stands beside it. */
export function recordTitle({ qiGuaShiXiang, guaZhu, shuShuType }: ChartRecord): string {
  if (qiGuaShiXiang) return qiGuaShiXiang;
  const isBirth = BIRTH_CHARTS.includes(shuShuType);
  if (guaZhu && !(isBirth && guaZhu === '未设置')) return guaZhu;
  return isBirth ? '未命名' : '未设置起卦事项';
}
