import { LocalDateTime } from '../../calendar_core/core/local_date_time';
import { openChart } from '../chart_page/open_chart';
import type { LiuyaoRequest } from './engine/cast';
import { liuyaoMethod } from './method';

const SAMPLE: LiuyaoRequest = {
  method: '指定',
  dateTime: LocalDateTime.of(2025, 2, 2, 18),
  lines: [0, 1, 1, 1, 0, 1],
  dongYao: [6],
};

/** Opens 火风鼎 with its top line moving, to inspect the board. Nothing is saved. */
export const openLiuyaoTestPage = () => openChart(liuyaoMethod, SAMPLE, { readOnly: true });
