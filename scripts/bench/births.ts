import { LocalDateTime } from '../../src/calendar_core/core/local_date_time';
import { computeBaziChart, pillarDetails } from '../../src/charts/bazi/engine/chart';
import {
  dayRows,
  decadeRows,
  decadeYears,
  monthRows,
} from '../../src/charts/bazi/engine/luck_rows';
import type { Benchmark } from '../bench';

let minutes = 0;
const chart = () => {
  const birth = LocalDateTime.of(1990, 5, 1, 8, 30).plusMinutes(minutes++ * 997);
  return computeBaziChart({ birth, gender: '男', rule: 'next day' });
};

export const benchmarks: Benchmark[] = [
  {
    name: '四柱八字: pillars with shensha, luck down to the day',
    target: '5 ms',
    run: () => {
      const birth = chart();
      for (const pillar of birth.pillars.all) pillarDetails(birth, pillar, 'other');
      const [, decade] = decadeRows(birth);
      const [year] = decadeYears(birth, decade);
      dayRows(birth, monthRows(birth, year.year)[3]);
    },
  },
];
