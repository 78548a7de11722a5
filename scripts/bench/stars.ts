import { LocalDateTime } from '../../src/calendar_core/core/local_date_time';
import { computeDragonVerse } from '../../src/charts/xuankong/engine/dragon_verse';
import { nameXuankongYunStars } from '../../src/charts/xuankong/engine/plate';
import { castZiwei } from '../../src/charts/ziwei/cast';
import type { ZiweiEngineConfig } from '../../src/charts/ziwei/engine/config';
import type { Benchmark } from '../bench';

const config: ZiweiEngineConfig = {
  yearDivide: 'normal',
  horoscopeDivide: 'normal',
  ageDivide: 'normal',
  algorithm: 'normal',
  dayDivide: 'current',
  leapMonthMode: 'split',
};

/** A different birthday for each run, so that caches have no effect. */
let births = 0;
const nextBirth = () => ({
  name: '',
  gender: '女' as const,
  birthTime: LocalDateTime.of(1930, 1, 1, births % 24).plusDays((births++ * 397) % 40_000),
  useTrueSolarTime: false,
});

export const benchmarks: Benchmark[] = [
  { name: '紫微斗数', target: '5 ms', run: () => castZiwei(nextBirth(), config) },
  {
    name: '紫微斗数, the chart of 福德',
    target: '5 ms',
    run: () => castZiwei(nextBirth(), config, { variant: 2 }),
  },
  {
    name: '玄空飞星 with 排龙诀',
    target: '5 ms',
    run: () => {
      nameXuankongYunStars({ period: '下元·九紫离火运', shanXiang: '子山午向', type: '替卦' });
      computeDragonVerse('水口在壬');
    },
  },
];
