import type { ChartMethod } from './common/chart_method';
import { ShuShuType } from './records/shu_shu_type';

/** A method as catalogue and cards know it. */
export interface MethodEntry {
  kind: ShuShuType;
  /** Its code comes with the first use. Missing while the method isn't built. */
  load?: () => Promise<ChartMethod>;
}

/** The methods in the order of the catalogue. The two schools of 小六壬 share a name and an input page. */
export const chartMethods: readonly MethodEntry[] = [
  { kind: ShuShuType.qiMenDunJia, load: () => import('./qimen/method').then((module) => module.qimenMethod) },
  { kind: ShuShuType.daLiuRen, load: () => import('./daliuren/method').then((module) => module.daliurenMethod) },
  { kind: ShuShuType.liuYao, load: () => import('./liuyao/method').then((module) => module.liuyaoMethod) },
  { kind: ShuShuType.meiHuaYiShu, load: () => import('./meihua/method').then((module) => module.meihuaMethod) },
  { kind: ShuShuType.siZhuBaZi, load: () => import('./bazi/method').then((module) => module.baziMethod) },
  { kind: ShuShuType.ziWeiDouShu, load: () => import('./ziwei/method').then((module) => module.ziweiMethod) },
  { kind: ShuShuType.qiZhengSiYu },
  {
    kind: ShuShuType.daoJiaXiaoLiuRen,
    load: () => import('./xiaoliuren/method').then((module) => module.daojiaMethod),
  },
  {
    kind: ShuShuType.jiangShiXiaoLiuRen,
    load: () => import('./xiaoliuren/method').then((module) => module.jiangshiMethod),
  },
  {
    kind: ShuShuType.xuanKongFeiXing,
    load: () => import('./xuankong/method').then((module) => module.xuankongMethod),
  },
  { kind: ShuShuType.baZhai, load: () => import('./bazhai/method').then((module) => module.bazhaiMethod) },
];

export const methodOf = (kind: ShuShuType) => chartMethods.find((method) => method.kind === kind)!;

/** Finds a method by its shown name; 小六壬 alone, or with another school than 江氏, is the first school. */
export function methodNamed(name: string): MethodEntry | undefined {
  const named = chartMethods.filter(({ kind }) => kind.label === name.trim().replace(/[（(].*$/, ''));
  return name.includes('江氏') ? named.at(-1) : named[0];
}
