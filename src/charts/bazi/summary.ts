import type { RecordSummarizer } from '../records/record_params';

export const baziSummary: RecordSummarizer = (params) => [
  params.text('gender'),
  params.lastHour('bazi_zishi_mode', 'early', 'late'),
];
