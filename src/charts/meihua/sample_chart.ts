import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { openChart } from '../chart_page/open_chart';
import type { MeihuaRequest } from './engine/cast';
import { meihuaMethod } from './method';

const SAMPLE: MeihuaRequest = {
  method: '指定',
  qiGuaTime: LocalDateTime.of(2025, 3, 31, 23, 30),
  lines: [0, 0, 1, 1, 0, 1],
  movingLine: 1,
};

/** Opens 火山旅 with its bottom line moving, to inspect the board. Nothing is saved. */
export const openMeihuaTestPage = () => openChart(meihuaMethod, SAMPLE, { readOnly: true });
