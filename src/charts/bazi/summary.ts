import type { RecordSummary } from '../records/record_params';

export const baziSummary: RecordSummary = (params) => [
  params.text('gender'),
  params.lastHour('bazi_zishi_mode', 'early', 'late'),
];
