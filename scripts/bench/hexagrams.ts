import { LocalDateTime } from '../../src/calendar_core/core/local_date_time';
import { castLiuyao } from '../../src/charts/liuyao/engine/cast';
import { castMeihua } from '../../src/charts/meihua/engine/cast';
import {
  castDaojiaXiaoliuren,
  castJiangshiXiaoliuren,
} from '../../src/charts/xiaoliuren/engine/cast';
import type { Benchmark } from '../bench';

/** A different moment for each run, so that caches have no effect. */
let hours = 0;
const nextMoment = () => LocalDateTime.of(2024, 2, 10).plusMinutes(++hours * 60);

export const benchmarks: Benchmark[] = [
  {
    name: '六爻',
    target: '5 ms',
    run: () => castLiuyao({ method: '时间', dateTime: nextMoment() }),
  },
  {
    name: '梅花易数',
    target: '5 ms',
    run: () => castMeihua({ method: '时间', qiGuaTime: nextMoment() }),
  },
  {
    name: '道家小六壬',
    target: '5 ms',
    run: () =>
      castDaojiaXiaoliuren({ method: 'time', timeType: '月日时', qiGuaTime: nextMoment() }),
  },
  {
    name: '江氏小六壬',
    target: '5 ms',
    run: () =>
      castJiangshiXiaoliuren({ method: 'time', timeType: '日时', qiGuaTime: nextMoment() }),
  },
];
