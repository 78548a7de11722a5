import { LocalDateTime } from '../../src/calendar_core/core/local_date_time';
import { Ephemeris, EphemerisMoment } from '../../src/calendar_core/ephemeris/ephemeris';
import { computeQizhengChart } from '../../src/charts/qizheng/engine/compute';
import { DEFAULT_QIZHENG_SETTINGS } from '../../src/charts/qizheng/engine/settings';
import type { Benchmark } from '../bench';

const place = { latitude: 39.9, longitude: 116.4 };
const options = { coordinateSystem: 1, chartSystem: 5, trueNodes: 1, trueApogee: 0, ziqiMode: 1 };
const request = {
  ...place,
  gender: '男',
  birthMoment: LocalDateTime.of(1990, 5, 20, 8, 30),
  secondMoment: LocalDateTime.of(2024, 6, 1, 12),
  useTrueSolarTime: true,
  settings: DEFAULT_QIZHENG_SETTINGS,
};

export const benchmarks: Benchmark[] = [
  {
    name: 'places of all bodies at a moment',
    target: '5 ms',
    run: () =>
      void new Ephemeris(options, EphemerisMoment.of(request.birthMoment, true, place))
        .bodyLongitudes,
  },
  { name: '七政四余: a chart', target: '20 ms', run: () => void computeQizhengChart(request) },
];
